// What people ask of a character, what it has done of that, and what it gets. All of it is read from the
// tables of the client, so one row says what a quest tells and what it wants.
#include <algorithm>
#include <random>

#include "Realm.h"
#include "Refusal.h"
#include "base/Text.h"
#include "data/DateUtil.h"
#include "data/ServerClock.h"
#include "data/Tables.h"
#include "data/TaskConfig.h"
#include "data/TaskUtil.h"

using namespace TaskConfig;

namespace {

constexpr int firstQuest = 100000001;
enum Award { boundGold = 4, experience = 5, things = 10 };  // ids up to there are no things

// What a quest wants: a deed, at what or whom (0: any), and how often.
struct Goal {
  std::string deed;
  int what = 0, amount = 0;
};

Goal goalOf(int quest) {
  const Value& execute = Definitions::getTask(quest)["execute"];
  for (const char* deed : {"kill", "gather", "learn"})
    if (const Value& goal = execute[deed]; !goal.none()) return {deed, goal["id"].i(), goal["amount"].i()};
  auto words = split(execute["other"][0]["type"].text(), "_");
  if (words.size() == 3 && words[0] == "equip")
    return {"wear", int(toNumber(words[1])), int(toNumber(words[2]))};
  if (execute.has("levelup")) return {"level", 0, execute["levelup"].i()};
  return {};
}

// Of goals that are a state, how far it is, whatever happened; -1: deeds are counted.
int reached(const Character& me, const Goal& goal) {
  if (goal.deed == "level") return me.data["lvl"].i();
  if (goal.deed != "wear") return -1;
  return int(std::ranges::count_if(me.data["items"], [&](const Value& item) {
    return SequenceUtil::GetType(item["seq"].i()) == SequenceUtil::sBody &&
           Definitions::getItem(item["cid"]).lvl >= goal.what;
  }));
}

// The quests of a character by id, each {state, value}.
class Quests {
 public:
  Quests(Realm& realm, Guest& guest) : me(realm, guest), realm_(realm), guest_(guest) {
    if (me.data.has("quests")) return;
    me.data.set("quests", Value::object());
    begin(firstQuest, false);
  }

  Character me;

  const Value& all() const { return me.data["quests"]; }

  void begin(int id, bool told = true) {
    if (Definitions::getTask(id).none()) return;
    Value(all()).set(std::to_string(id), Value::object({{"state", int(UNACCEPT)}, {"value", 0}}));
    judge(id);
    if (told) tell(U_ADD, id);
    realm_.changed();
  }
  void end(int id) {
    Value(all()).erase(std::to_string(id));
    tell(U_DEL, id);
    realm_.changed();
  }

  // Whatever may have changed about it; false when nothing has.
  bool judge(int id, int deeds = 0) {
    Value quest = all()[id];
    const Value& row = Definitions::getTask(id);
    Goal goal = goalOf(id);
    int state = quest["state"].i(), value = quest["value"].i();
    int now = state, has = value;
    if (now == UNACCEPT && me.data["lvl"].i() >= row["accept"]["min_level"].i()) now = ACCEPTED;
    if (now == ACCEPTED) {
      int counted = reached(me, goal);
      has = std::min(goal.amount, counted < 0 ? value + deeds : counted);
      if (has >= goal.amount) now = DELIVER;
    }
    quest.set("state", now);
    quest.set("value", has);
    return now != state || has != value;
  }
  void happened(std::string_view deed, int what) {
    std::vector<int> ids;
    for (auto [id, quest] : all().items()) ids.push_back(int(toNumber(id)));
    for (int id : ids) {
      Goal goal = goalOf(id);
      bool counts = goal.deed == deed && (!goal.what || goal.what == what);
      if (!judge(id, counts)) continue;
      tell(U_UPD, id);
      realm_.changed();
    }
  }

  // The board: three bounties, and another three whenever one wants. `dealt` tells which were handed in.
  Value board() {
    constexpr int interval = 6 * 3600, most = 3;
    int now = int(ServerClock::now() / 1000), day = DateUtil::getSevertTime();
    Value board = me.data["board"];
    if (board["day"].i() != day) {
      board =
          Value::object({{"day", day}, {"free", most}, {"since", now / interval}, {"paid", 0}, {"done", 0}});
      me.data.set("board", board);
      deal();
    }
    board.set("free", std::min(most, board["free"].i() + now / interval - board["since"].i()));
    board.set("since", now / interval);
    if (!board["dealt"].size()) deal();
    return board;
  }
  void deal() {
    constexpr size_t places = 3;
    Value dealt = Value::object();
    std::vector<int> ids;
    for (auto [id, quest] : all().items())
      if (getTaskType(int(toNumber(id))) == T_fuben) ids.push_back(int(toNumber(id)));
    for (int id : ids) end(id);
    ids.clear();
    for (auto [id, row] : Definitions::getJson("t_branch").items())
      if (me.data["lvl"].i() >= row["accept"]["min_level"].i()) ids.push_back(int(toNumber(id)));
    static std::minstd_rand chance{std::random_device()()};
    std::ranges::shuffle(ids, chance);
    ids.resize(std::min(ids.size(), places));
    for (int id : ids) begin(id), dealt.set(std::to_string(id), false);
    Value(me.data["board"]).set("dealt", dealt);
  }

  SimpleCmd& write(SimpleCmd& to, int id) const {
    const Value& quest = all()[id];
    to.write(id).write(quest["state"].i());
    return to.write(quest["value"].i()).write(goalOf(id).amount);
  }

  // What it gets: {item, count}, what is for others left out.
  std::vector<std::pair<int, int>> awards(int id) const {
    const Value& goods = Definitions::getTask(id)["award"]["goods"];
    std::vector<std::pair<int, int>> all;
    for (size_t i = 0; i < goods["award_item"].size(); ++i) {
      int item = goods["award_item"][i].i();
      const ItemRow& row = Definitions::getItem(item);
      bool fits =
          (!row.job || row.job == me.data["faction"].i()) && (!row.sex || row.sex == me.data["gender"].i());
      if (item <= things || fits) all.push_back({item, goods["award_num"][i].i()});
    }
    return all;
  }

 private:
  void tell(int change, int id) {
    SimpleCmd message(800404);
    message.write(change);
    if (change == U_DEL)
      message.write(id).write(int(DELIVERED));
    else
      write(message, id);
    guest_.send(message);
  }

  Realm& realm_;
  Guest& guest_;
};

}  // namespace

void Realm::did(Guest& guest, std::string_view deed, int what) { Quests(*this, guest).happened(deed, what); }

void Realm::questRules() {
  on(100905, [this](Guest& guest, SimpleMsg& m) {
    Quests quests(*this, guest);
    SimpleCmd answer = Guest::answerTo(m);
    answer.write(int(quests.all().size()));
    for (auto [id, quest] : quests.all().items()) quests.write(answer, int(toNumber(id)));
    guest.send(answer);
  });
  on(100907, [this](Guest& guest, SimpleMsg& m) {  // it is willing; those of this realm need not be asked for
    Quests quests(*this, guest);
    quests.all().has(std::to_string(m.readInt())) ? guest.reply(m) : guest.refuse(m, Refusal::notDone);
  });
  on(100909, [this](Guest& guest, SimpleMsg& m) {
    Quests quests(*this, guest);
    int id = m.readInt();
    if (quests.all()[id]["state"].i() != DELIVER) return guest.refuse(m, Refusal::notDone);
    auto awards = quests.awards(id);
    if (std::ranges::count_if(awards, [](auto& one) { return one.first > things; }) > quests.me.freeCells())
      return guest.refuse(m, Refusal::full);
    if (getTaskType(id) == T_fuben) {
      Value board = quests.board();
      if (board["done"].i() >= Definitions::getToken("comp_cnt").i())
        return guest.refuse(m, Refusal::noBounties);
      board.set("done", board["done"].i() + 1);
      Value(board["dealt"]).set(std::to_string(id), true);
    }
    guest.reply(m, 0);
    quests.end(id);
    for (auto [item, count] : awards) {
      if (item > things) quests.me.give(item, count, Character::got);
      if (item == boundGold) quests.me.earn("gift", count);
      if (item == experience) quests.me.learn(count);
    }
    if (int next = Definitions::getTask(id)["postcondition"][0].i()) quests.begin(next);
  });

  on(101700, [this](Guest& guest, SimpleMsg& m) {
    Quests quests(*this, guest);
    Value board = quests.board();
    SimpleCmd answer = Guest::answerTo(m);
    answer.write(board["free"].i()).write(board["paid"].i()).write(board["done"].i());
    answer.write(int(board["dealt"].size()));
    for (auto [id, over] : board["dealt"].items())
      answer.write(int(toNumber(id))).write(over.b() ? int(DELIVERED) : quests.all()[id]["state"].i());
    guest.send(answer);
  });
  on(101605, [this](Guest& guest, SimpleMsg& m) {
    Quests quests(*this, guest);
    Value board = quests.board();
    int paid = board["paid"].i();
    int price = Definitions::getToken("gold").i() + paid * Definitions::getToken("add_gold").i();
    if (board["free"].i() > 0)
      board.set("free", board["free"].i() - 1);
    else if (quests.me.pay("yb", price))
      board.set("paid", paid + 1);
    else
      return guest.refuse(m, Refusal::noIngots);
    quests.deal();
    guest.reply(m);
  });
}
