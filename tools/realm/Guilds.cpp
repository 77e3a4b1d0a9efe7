// Guilds. Three have been there for long; their people come and go, take whoever asks, and make friends.
// Players found others, and some who wander about would like to join those.
#include <algorithm>

#include "GuildStore.h"
#include "Guilds.h"
#include "Refusal.h"

#include "base/Loop.h"
#include "data/ServerClock.h"
#include "data/Tables.h"
#include "format/Json.h"

namespace {

enum Post { leader, deputy, elder, member };
constexpr int buildings = 7;
constexpr int moment = 2500;      // milliseconds that people think about it
constexpr int lasts = 48 * 3600;  // seconds of a war or an alliance

// The first of each leads it. Those without a calling stroll through the world, and have a record there.
constexpr const char* founded = R"([
  {"id": 1, "name": "拾灯人", "lvl": 2, "money": 126000, "desc": "谁的灯灭了，喊一声，顺路给你带火", "people": [
    {"name": "玄微子"}, {"name": "云浅雪"},
    {"id": 950001, "name": "小满", "faction": 3, "gender": 2, "lvl": 38, "power": 64500, "gongxian": 820},
    {"id": 950002, "name": "半盏茶", "faction": 2, "gender": 1, "lvl": 40, "power": 70200, "gongxian": 760},
    {"id": 950003, "name": "青禾", "faction": 1, "gender": 2, "lvl": 33, "power": 41800, "gongxian": 510},
    {"id": 950004, "name": "老顾", "faction": 1, "gender": 1, "lvl": 36, "power": 52300, "gongxian": 330},
    {"id": 950005, "name": "北窗", "faction": 2, "gender": 1, "lvl": 29, "power": 28900, "gongxian": 240},
    {"id": 950006, "name": "折柳", "faction": 3, "gender": 2, "lvl": 27, "power": 23100, "gongxian": 120},
    {"id": 950007, "name": "雨停了", "faction": 2, "gender": 2, "lvl": 24, "power": 18700, "gongxian": 60}]},
  {"id": 2, "name": "听雨楼", "lvl": 2, "money": 98000, "desc": "下雨不打架，今天没下雨", "people": [
    {"name": "燕听松"},
    {"id": 950011, "name": "一剑霜寒", "faction": 1, "gender": 1, "lvl": 41, "power": 77800, "gongxian": 900},
    {"id": 950012, "name": "十三", "faction": 1, "gender": 2, "lvl": 35, "power": 48000, "gongxian": 410},
    {"id": 950013, "name": "不归", "faction": 3, "gender": 1, "lvl": 31, "power": 35600, "gongxian": 200}]},
  {"id": 3, "name": "对面客栈", "lvl": 1, "money": 21000, "desc": "有空房，有热水，没有便宜的", "people": [
    {"id": 950021, "name": "晚来风急", "faction": 2, "gender": 2, "lvl": 37, "power": 61000, "gongxian": 700},
    {"id": 950022, "name": "长风", "faction": 1, "gender": 1, "lvl": 30, "power": 30200, "gongxian": 150}]}])";
constexpr const char* wanderers = R"([
  {"id": 950031, "name": "阿照", "faction": 3, "gender": 2, "lvl": 26, "power": 22400},
  {"id": 950032, "name": "卖炭翁", "faction": 1, "gender": 1, "lvl": 32, "power": 36100},
  {"id": 950033, "name": "纸鸢", "faction": 2, "gender": 2, "lvl": 21, "power": 15900}])";

Int64 wide(int64_t id) { return {uint32_t(id), uint32_t(id >> 32)}; }
int64_t idOf(SimpleMsg& m) { return int64_t(m.readInt64().value()); }
int now() { return int(ServerClock::now() / 1000); }
std::string key(int64_t id) { return std::to_string(id); }
const Value& rules(int level) { return Definitions::getLeague(100001)[0]["update"][level]; }

Value find(const Value& list, int64_t id) {
  auto found = std::ranges::find_if(list, [id](const Value& one) { return one["id"].l() == id; });
  return found == list.end() ? Value() : *found;
}
void drop(Value list, int64_t id) {
  for (size_t i = list.size(); i-- > 0;)
    if (list[i]["id"].l() == id) list.erase(i);
}

class Guilds : public Counted {
 public:
  Guilds(Realm& realm, Ref<Crowd> crowd) : realm_(realm), crowd_(std::move(crowd)) {
    constexpr int second = 1000;
    Loop::timer.doLoop(second, on<&Guilds::live>(this));
    crowd_->settled = on<&Guilds::settle>(this);
  }

  Value all() {
    if (!realm_.state.has("guilds")) {
      Value seeds = Value::list();
      const Value old = *readJson(founded);
      for (const Value& seed : old) {
        Value people = seed["people"], guild = begun(seed["name"].s(), seed["id"].l());
        for (const char* field : {"lvl", "money", "desc"}) guild.set(field, seed[field]);
        guild.set("auto", true);
        for (size_t i = 0; i < people.size(); ++i) {
          Value one = people[i];
          one.set("post", int(std::min(i, size_t(member))));
          if (one.has("faction")) Value(guild["people"]).push(one);
        }
        guild.set("strollers", people);
        seeds.push(guild);
      }
      realm_.state.set("guilds", seeds);
    }
    return realm_.state["guilds"];
  }
  Value me(Guest& guest) { return Character(realm_, guest).data; }
  Value of(Guest& guest) { return find(all(), me(guest)["guild"].l()); }
  Value entry(Guest& guest) { return find(of(guest)["people"], me(guest)["id"].l()); }
  bool leads(Guest& guest) { return !entry(guest).none() && entry(guest)["post"].i() <= deputy; }

  // Founding and joining

  int create(Guest& guest, const std::string& name) {
    Value role = me(guest);
    if (!of(guest).none()) return Refusal::inGuild;
    if (role["lvl"].i() < rules(0)[3].i()) return Refusal::tooYoung;
    for (const Value& guild : all())
      if (guild["name"].text() == name) return Refusal::nameTaken;
    if (!Character(realm_, guest).pay("yb", rules(0)[1].i())) return Refusal::noIngots;
    int64_t id = 1;
    for (const Value& guild : all()) id = std::max(id, guild["id"].l() + 1);
    Value guild = begun(name, id);
    all().push(guild);
    join(guild, role, leader);
    return 0;
  }
  int apply(Guest& guest, const std::string& name) {
    Value role = me(guest);
    if (!of(guest).none()) return Refusal::inGuild;
    int code = Refusal::tooLate;
    for (const Value& guild : all()) {
      if (!name.empty() && guild["name"].text() != name) continue;
      if (isFull(guild)) {
        if (code) code = Refusal::guildFull;
        continue;
      }
      code = 0;
      want(guild, role);
    }
    return code;
  }
  int decide(Guest& guest, int64_t who, bool yes) {
    Value guild = of(guest);
    if (!leads(guest)) return Refusal::noRight;
    Value one = find(guild["wants"], who);
    if (one.none()) return Refusal::tooLate;
    if (yes && isFull(guild)) return Refusal::guildFull;
    drop(guild["wants"], who);
    realm_.changed();
    Value role = person(one);
    if (yes && !find(all(), role["guild"].l()).none()) return Refusal::tooLate;
    if (yes) join(guild, role, member);
    return 0;
  }

  // Posts

  int appoint(Guest& guest, int64_t who, int code) {
    constexpr int posts[] = {member, deputy, elder};
    Value one = find(of(guest)["people"], who);
    if (entry(guest)["post"].i() != leader || one.none() || who == me(guest)["id"].l())
      return Refusal::noRight;
    setPost(one, posts[std::clamp(code, 0, 2)]);
    return 0;
  }
  int handOver(Guest& guest, int64_t who) {
    Value mine = entry(guest), one = find(of(guest)["people"], who);
    if (mine.none() || mine["post"].i() != leader || one.none() || one == mine) return Refusal::noRight;
    setPost(one, leader);
    setPost(mine, member);
    return 0;
  }
  int expel(Guest& guest, int64_t who) {
    Value mine = entry(guest), one = find(of(guest)["people"], who);
    if (!leads(guest) || one.none() || one["post"].i() <= mine["post"].i()) return Refusal::noRight;
    leave(of(guest), who);
    return 0;
  }
  int quit(Guest& guest, bool disband) {
    Value guild = of(guest), mine = entry(guest);
    if (mine.none()) return Refusal::tooLate;
    if (disband != (mine["post"].i() == leader)) return disband ? Refusal::noRight : Refusal::leads;
    if (!disband) return leave(guild, me(guest)["id"].l()), 0;
    std::vector<int64_t> people;
    for (const Value& one : guild["people"]) people.push_back(one["id"].l());
    for (int64_t one : people) leave(guild, one);
    for (const Value& other : all())
      for (const char* side : {"wars", "allies"}) {
        if (!other[side].has(key(guild["id"].l()))) continue;
        Value(other[side]).erase(key(guild["id"].l()));
        tellRelation(other, guild, side, false);
      }
    drop(all(), guild["id"].l());
    return 0;
  }
  // A right of leaders: changes a field of the guild.
  int set(Guest& guest, const char* field, const Value& value) {
    if (!leads(guest)) return Refusal::noRight;
    of(guest).set(field, value);
    realm_.changed();
    return 0;
  }

  // Wars and alliances

  int declare(Guest& guest, int64_t id) {
    Value guild = of(guest), other = find(all(), id);
    if (!leads(guest)) return Refusal::noRight;
    if (other.none() || other == guild) return Refusal::tooLate;
    if (guild["wars"].has(key(id))) return Refusal::already;
    relate(guild, other, "wars", true);
    note(guild, "向 " + other["name"].s() + " 宣战");
    note(other, guild["name"].s() + " 前来宣战");
    return 0;
  }
  int propose(Guest& guest, int64_t id) {
    Value guild = of(guest), other = find(all(), id);
    if (guild.none() || other.none() || other == guild) return Refusal::tooLate;
    if (guild["allies"].has(key(id))) return Refusal::already;
    if (find(other["asked"], guild["id"].l()).none())
      Value(other["asked"]).push(Value::object({{"id", guild["id"]}}));
    tellLeaders(other, 800239);
    if (other.has("strollers"))
      Loop::timer.doOnce(
          moment, on(this, [this, id, from = guild["id"].l()] { answer(find(all(), id), from, true); }));
    return 0;
  }
  int answer(Guest& guest, int64_t from, bool yes) {
    if (!leads(guest)) return Refusal::noRight;
    answer(of(guest), from, yes);
    return 0;
  }

  // What is told

  void summary(Guest& guest, SimpleMsg& m) {
    Value guild = of(guest), mine = entry(guest);
    if (mine.none()) return guest.refuse(m, Refusal::tooLate);
    guest.reply(m, "s1." + guild["name"].s(), "s1." + leaderOf(guild), int(guild["people"].size()),
                guild["lvl"].i(), guild["money"].i(), mine["post"].i(), mine["gongxian"].i(),
                guild["desc"].s(), 0, int(!guild["auto"].b()), 1);
  }
  void people(Guest& guest, SimpleMsg& m) {
    int number = m.readInt();
    bool there = m.readInt();
    std::vector<Value> rows;
    for (const Value& one : of(guest)["people"])
      if (!there || !awaySince(one)) rows.push_back(one);
    std::ranges::stable_sort(
        rows, {}, [this](const Value& one) { return std::pair(awaySince(one) > 0, one["post"].i()); });
    page(guest, m, rows, number, 8, [this](SimpleCmd& to, const Value& one) {
      Value role = person(one);
      int away = awaySince(one);
      to.write(wide(one["id"].l())).write("s1." + role["name"].s()).write(one["post"].i());
      to.write(role["faction"].i()).write(role["lvl"].i()).write(one["gongxian"].i());
      to.write(role.has("power") ? role["power"].i() : Character::power(role));
      constexpr int town = 10300;
      to.write(away                ? 0
               : role.has("scene") ? role["scene"].i()
                                   : town)
          .write(int(!away))
          .write(role["vip"].i());
      to.write(role["gender"].i()).write(away);
    });
  }
  void list(Guest& guest, SimpleMsg& m) {
    int number = m.readInt();
    m.readInt(), m.readInt();
    int rows = std::clamp(m.readInt(), 1, 20);
    std::vector<Value> guilds(all().begin(), all().end());
    std::ranges::stable_sort(guilds, std::greater(), [](const Value& one) { return one["lvl"].i(); });
    int64_t who = me(guest)["id"].l(), own = me(guest)["guild"].l();
    page(guest, m, guilds, number, rows, [=, this](SimpleCmd& to, const Value& one) {
      to.write(wide(one["id"].l())).write("s1." + one["name"].s()).write("s1." + leaderOf(one)).write(1);
      to.write(int(one["people"].size())).write(one["lvl"].i()).write(0);
      to.write(int(!find(one["wants"], who).none())).write(int(!find(one["asked"], own).none()));
    });
  }
  void news(Guest& guest, SimpleMsg& m) {
    std::vector<Value> rows(of(guest)["news"].begin(), of(guest)["news"].end());
    std::ranges::reverse(rows);
    page(guest, m, rows, m.readInt(), 8,
         [](SimpleCmd& to, const Value& one) { to.write(one["desc"].s()).write(one["time"].i()); });
  }
  void wants(Guest& guest, SimpleMsg& m) {
    if (!leads(guest)) return guest.refuse(m, Refusal::noRight);
    SimpleCmd told = Guest::answerTo(m);
    Value all = of(guest)["wants"];
    told.writeInt(int(all.size()));
    for (const Value& one : all) {
      Value role = person(one);
      told.write(one["id"].i()).write("s1." + role["name"].s()).write(role["faction"].i());
      told.write(role["lvl"].i()).write(one["time"].i());
    }
    guest.send(told);
  }
  void relations(Guest& guest, SimpleMsg& m, const char* side) {
    SimpleCmd told = Guest::answerTo(m);
    Value all = of(guest)[side];
    told.writeInt(int(all.size()));
    for (auto [id, since] : all.items()) told.write(wide(std::stoll(std::string(id)))).write(since.i());
    guest.send(told);
  }
  void asked(Guest& guest, SimpleMsg& m) {
    SimpleCmd told = Guest::answerTo(m);
    std::vector<Value> guilds;
    if (leads(guest))
      for (const Value& one : of(guest)["asked"])
        if (Value other = find(all(), one["id"].l()); !other.none()) guilds.push_back(other);
    told.writeInt(int(guilds.size()));
    for (const Value& one : guilds) told.write(wide(one["id"].l())).write("s1." + one["name"].s());
    guest.send(told);
  }

  // Red packets

  int wrap(Guest& guest, int amount, int shares) {
    Value guild = of(guest);
    if (guild.none()) return Refusal::tooLate;
    int most = Definitions::getLeague(100001)[2]["list"][0]["max_gift"].i();
    if (amount < 1 || shares < 1 || shares > std::min(most, amount)) return Refusal::noRight;
    if (!Character(realm_, guest).pay("yb", amount)) return Refusal::noIngots;
    wrap(guild, me(guest)["name"].s(), amount, shares);
    return 0;
  }
  int unwrap(Guest& guest, int id) {
    Value packet = find(of(guest)["packets"], id);
    int64_t who = me(guest)["id"].l();
    if (packet.none() || !packet["left"].i() || packet["by"].has(key(who))) return Refusal::emptyPacket;
    Character(realm_, guest).earn("yb", unwrap(of(guest), packet, who, me(guest)["name"].s()));
    return 0;
  }
  void packets(Guest& guest, SimpleMsg& m) {
    SimpleCmd told = Guest::answerTo(m);
    std::vector<Value> all;
    for (const Value& one : of(guest)["packets"])
      if (one["left"].i()) all.push_back(one);
    told.writeInt(int(all.size()));
    for (const Value& one : all) {
      told.write(0).write(one["amount"].i()).write("s1." + one["name"].s()).write(one["id"].i());
      told.write(one["time"].i()).write(int(one["by"].has(key(me(guest)["id"].l()))));
    }
    guest.send(told);
  }

  // The store

  GuildStore store(const Value& guild) {
    return {guild, [this, guild](const SimpleCmd& message) {
              tellAll(guild, message);
              realm_.changed();
            }};
  }
  void stored(Guest& guest, SimpleMsg& m) {
    if (of(guest).none()) return guest.refuse(m, Refusal::tooLate);
    SimpleCmd told(500301);
    store(of(guest)).write(told);
    guest.send(told);
  }
  int deposit(Guest& guest, SimpleMsg& m) {
    if (of(guest).none()) return Refusal::tooLate;
    Character giver(realm_, guest);
    int merit = 0, code = store(of(guest)).give(giver, GuildStore::read(m), merit);
    return code ? code : give(guest, 0, merit);
  }
  int fetch(Guest& guest, SimpleMsg& m) {
    Value mine = entry(guest);
    if (mine.none()) return Refusal::tooLate;
    Character taker(realm_, guest);
    int cost = mine["gongxian"].i(), code = store(of(guest)).take(taker, GuildStore::read(m), cost);
    return code ? code : give(guest, 0, -cost);
  }
  int destroy(Guest& guest, SimpleMsg& m) {
    if (!leads(guest)) return Refusal::noRight;
    bool othersOnly = m.readInt();
    store(of(guest)).destroy(GuildStore::read(m), othersOnly ? me(guest)["faction"].i() : 0);
    return 0;
  }

  // Buildings

  void built(Guest& guest, SimpleMsg& m) {
    SimpleCmd told = Guest::answerTo(m);
    for (int i = 0; i < 4; ++i) told.write(0);
    told.write(buildings);
    for (int i = 0; i < buildings; ++i) told.write(of(guest)["built"][i].i());
    guest.send(told);
  }
  int raise(Guest& guest, int type) {
    Value guild = of(guest), mine = entry(guest);
    if (mine.none() || type < 1 || type > buildings) return Refusal::tooLate;
    int level = guild["built"][type - 1].i();
    const Value& next = Definitions::getLEAGUEBUILD(type)[level];
    if (next.none()) return Refusal::already;
    if (guild["lvl"].i() < next["level"].i()) return Refusal::guildTooLow;
    if (mine["gongxian"].i() < next["gongxian"].i()) return Refusal::noMerit;
    if (!guild.has("built")) {
      Value none = Value::list();
      for (int i = 0; i < buildings; ++i) none.push(0);
      guild.set("built", none);
    }
    Value(guild["built"]).set(size_t(type - 1), level + 1);
    give(guest, 0, -next["gongxian"].i());
    for (const Value& one : guild["people"])
      if (Guest* there = realm_.player(one["id"].l())) gains(*there, guild);
    return 0;
  }

  int donate(Guest& guest, int gold) {
    constexpr int unit = 10'000, merit = 10;
    if (gold < unit || of(guest).none()) return Refusal::tooLate;
    gold -= gold % unit;
    if (!Character(realm_, guest).pay("money", gold)) return Refusal::noFreeGold;
    return give(guest, gold, gold / unit * merit);
  }

  // Somebody gives to the guild, in his own name.
  int give(Guest& guest, int money, int gongxian) {
    Value guild = of(guest), mine = entry(guest);
    if (mine.none()) return Refusal::tooLate;
    mine.set("gongxian", mine["gongxian"].i() + gongxian);
    if (gongxian) guest.push(800225, gongxian, mine["gongxian"].i());
    guild.set("money", guild["money"].i() + money);
    if (money)
      tellAll(guild, SimpleCmd(800229).write(wide(mine["id"].l())).write(money).write(guild["money"].i()));
    for (int needed; (needed = rules(guild["lvl"].i())[2].i()) && guild["money"].i() >= needed;) {
      guild.set("money", guild["money"].i() - needed);
      guild.set("lvl", guild["lvl"].i() + 1);
      tellAll(guild, SimpleCmd(800224).write(guild["lvl"].i()));
      note(guild, "行会升到了 " + guild["lvl"].s() + "级");
    }
    realm_.changed();
    return 0;
  }

 private:
  // What the guild has built makes its people stronger.
  void gains(Guest& guest, const Value& guild) {
    me(guest).set("built", guild["built"]);
    Character(realm_, guest).tellAttributes();
  }

  void wrap(Value guild, const std::string& name, int amount, int shares) {
    if (!guild.has("packets")) guild.set("packets", Value::list());
    Value all = guild["packets"];
    constexpr size_t most = 20;
    int id = all.size() ? all[all.size() - 1]["id"].i() + 1 : 1;
    all.push(Value::object({{"id", id},
                            {"name", name},
                            {"amount", amount},
                            {"money", amount},
                            {"left", shares},
                            {"time", now()},
                            {"by", Value::object()}}));
    if (all.size() > most) all.erase(size_t(0));
    realm_.changed();
    tellAll(guild, SimpleCmd(800251).write(0).write(amount).write("s1." + name).write(id));
  }
  // A share is up to twice the average, and the last one what is left.
  int unwrap(const Value& guild, Value packet, int64_t who, const std::string& name) {
    int left = packet["left"].i(), money = packet["money"].i(), share = money;
    if (left > 1) share = 1 + int(chance_() % unsigned(std::max(2 * (money - left + 1) / left - 1, 1)));
    share = std::min(share, money - left + 1);
    packet.set("left", left - 1);
    packet.set("money", money - share);
    Value(packet["by"]).set(key(who), share);
    realm_.changed();
    tellAll(guild,
            SimpleCmd(800253).write(0).write(share).write("s1." + packet["name"].s()).write("s1." + name));
    return share;
  }
  // What people of the realm do in the guild of a player who is there.
  void play(Value guild) {
    constexpr int few = 8;
    std::vector<Value> folk;
    bool there = false;
    for (const Value& one : guild["people"]) {
      there = there || realm_.player(one["id"].l());
      if (one.has("faction") && !awaySince(one)) folk.push_back(one);
    }
    if (!there) return;
    if (guild.has("strollers") && !guild.has("store"))  // it is an old one
      for (int i = 0; i < few; ++i) bring(store(guild));
    if (folk.empty()) return;
    const Value& one = folk[chance_() % folk.size()];
    packetsOf(guild, one);
    trade(guild);
  }
  // They put up packets now and then, and open those of others.
  void packetsOf(Value guild, const Value& one) {
    constexpr int first = 15, pause = 180, slow = 4;
    for (const Value& packet : guild["packets"])
      if (packet["left"].i() > 1 && now() - packet["time"].i() > slow && now() % slow == 0 &&
          !packet["by"].has(key(one["id"].l())))
        unwrap(guild, packet, one["id"].l(), one["name"].s());
    if (now() < guild["gives"].i()) return;
    if (guild.has("gives")) wrap(guild, one["name"].s(), 20, 5);
    guild.set("gives", now() + (guild.has("gives") ? pause : first));
  }
  // They bring something to the store, or find something there.
  void trade(Value guild) {
    constexpr int first = 20, pause = 45;
    constexpr size_t least = 6, most = 18;
    if (now() < guild["trades"].i()) return;
    bool knows = guild.has("trades");
    guild.set("trades", now() + (knows ? pause : first));
    if (!knows) return;
    GuildStore things = store(guild);
    size_t lie = things.all().size();
    if (lie > most || (lie > least && chance_() % 2))
      things.remove(things.all()[chance_() % lie]["seq"].i(), 1);
    else
      bring(things);
  }
  void bring(GuildStore things) {
    constexpr int kinds[] = {102101100, 102101200, 102101300, 102301000, 102401000,
                             102601000, 102701000, 102801000, 102901000},
                  makes[] = {4, 2, 5, 6}, potion = 210200022, some = 5;
    int cid = kinds[chance_() % std::size(kinds)] + makes[chance_() % std::size(makes)];
    bool drinks = chance_() % 5 == 0;
    things.add(Value::object({{"cid", drinks ? potion : cid}}), drinks ? some : 1);
  }

  static Value begun(const std::string& name, int64_t id) {
    Value guild = Value::object({{"id", id}, {"name", name}, {"lvl", 1}, {"money", 0}, {"desc", ""}});
    for (const char* list : {"people", "wants", "asked", "news"}) guild.set(list, Value::list());
    for (const char* side : {"wars", "allies"}) guild.set(side, Value::object());
    guild.set("auto", false);
    return guild;
  }
  static bool isFull(const Value& guild) {
    return int(guild["people"].size()) >= rules(guild["lvl"].i())[1].i();
  }

  std::string leaderOf(const Value& guild) {
    for (const Value& one : guild["people"])
      if (one["post"].i() == leader) return person(one)["name"].s();
    return guild["strollers"][0]["name"].s();  // nobody has seen him yet
  }
  // Who that is: the record of a player, of somebody who strolls, or what the guild knows.
  Value person(const Value& entry) {
    Value role = crowd_->person([&](const Value& one) { return one["id"] == entry["id"]; });
    return role.none() ? entry : role;
  }
  // Since when somebody is not there, in seconds; 0: he is. People of the realm come and go by the minute.
  int awaySince(const Value& entry) {
    int64_t id = entry["id"].l();
    if (realm_.player(id)) return 0;
    Value role = person(entry);
    if (role.has("kind")) return 0;
    if (role != entry) return std::max(role["last"].i(), 1);
    int minute = now() / 60, turn = int((minute + id) % 5);
    return turn < 3 ? 0 : (minute - turn + 3) * 60;
  }

  template <class Write>
  void page(Guest& guest, SimpleMsg& m, const std::vector<Value>& rows, int number, int size, Write write) {
    size_t first = size_t(std::max(number - 1, 0)) * size_t(size);
    size_t last = std::min(first + size_t(size), rows.size());
    SimpleCmd told = Guest::answerTo(m);
    told.writeInt(int(last > first ? last - first : 0));
    for (size_t i = first; i < last; ++i) write(told, rows[i]);
    guest.send(told.write((int(rows.size()) + size - 1) / size).write(0));
  }

  void want(const Value& guild, const Value& role) {
    int64_t who = role["id"].l(), id = guild["id"].l();
    if (!find(guild["wants"], who).none()) return;
    Value one = role.has("items") ? Value::object({{"id", who}}) : role;
    one.set("time", now());
    Value(guild["wants"]).push(one);
    realm_.changed();
    if (!guild["auto"].b()) return tellLeaders(guild, 800245);
    Loop::timer.doOnce(moment, on(this, [this, who, id] {
                         Value guild = find(all(), id), one = find(guild["wants"], who);
                         if (one.none()) return;
                         Value role = person(one);
                         drop(guild["wants"], who);
                         if (find(all(), role["guild"].l()).none() && !isFull(guild))
                           join(guild, role, member);
                       }));
  }
  void join(const Value& guild, Value role, int post) {
    int64_t who = role["id"].l();
    Value one = role.has("items") ? Value::object({{"id", who}}) : role;
    one.set("post", post);
    one.set("gongxian", one["gongxian"].i());
    Value(guild["people"]).push(one);
    for (const Value& other : all()) drop(other["wants"], who);
    note(guild, role["name"].s() + (post == leader ? " 创建了行会" : " 加入了行会"));
    belong(role, guild);
  }
  void leave(const Value& guild, int64_t who) {
    Value role = person(find(guild["people"], who));
    drop(guild["people"], who);
    note(guild, role["name"].s() + " 离开了行会");
    belong(role, {});
  }
  void belong(Value role, const Value& guild) {
    constexpr int ofGuild = 9;
    int64_t who = role["id"].l();
    role.set("guild", guild["id"].l());
    role.set("guildName", guild["name"].s());
    realm_.changed();
    std::string name = guild.none() ? "" : "s1." + guild["name"].s();
    crowd_->tell(who,
                 SimpleCmd(800004).write(wide(who)).write(ofGuild).write(wide(guild["id"].l())).write(name));
    if (Guest* there = realm_.player(who)) {
      there->push(800223, wide(guild["id"].l()));
      gains(*there, guild);
    }
  }
  void setPost(Value one, int post) {
    one.set("post", post);
    realm_.changed();
    if (Guest* there = realm_.player(one["id"].l())) there->push(800236, post);
  }

  void relate(const Value& guild, const Value& other, const char* side, bool begins) {
    for (auto [one, two] : {std::pair(guild, other), {other, guild}}) {
      Value all = one[side];
      begins ? all.set(key(two["id"].l()), now()) : all.erase(key(two["id"].l()));
      tellRelation(one, two, side, begins);
    }
    realm_.changed();
  }
  void tellRelation(const Value& guild, const Value& other, std::string_view side, bool begins) {
    tellAll(guild, side == "wars" ? SimpleCmd(800242).write(wide(other["id"].l())).write(int(begins))
                                  : SimpleCmd(800250));
  }
  void answer(const Value& guild, int64_t from, bool yes) {
    Value other = find(all(), from);
    if (guild.none() || find(guild["asked"], from).none()) return;
    drop(guild["asked"], from);
    if (yes && !other.none()) {
      relate(guild, other, "allies", true);
      note(guild, "与 " + other["name"].s() + " 结盟");
      note(other, "与 " + guild["name"].s() + " 结盟");
    }
    tellLeaders(guild, 800239);
  }

  void note(const Value& guild, const std::string& text) {
    constexpr size_t most = 80;
    Value news = guild["news"];
    news.push(Value::object({{"desc", text}, {"time", now()}}));
    if (news.size() > most) news.erase(size_t(0));
  }
  void tellAll(const Value& guild, const SimpleCmd& message) {
    for (const Value& one : guild["people"])
      if (Guest* there = realm_.player(one["id"].l())) there->send(message);
  }
  void tellLeaders(const Value& guild, int id) {
    for (const Value& one : guild["people"])
      if (Guest* there = one["post"].i() <= deputy ? realm_.player(one["id"].l()) : nullptr) there->push(id);
  }

  // Those who stroll are somebody only when somebody comes to see them.
  void settle() {
    for (const Value& guild : all()) {
      const Value& people = guild["strollers"];
      for (size_t i = 0; i < people.size(); ++i) {
        Value role = crowd_->stroller([&](const Value& one) { return one["name"] == people[i]["name"]; });
        if (role.none()) continue;
        if (find(guild["people"], role["id"].l()).none())
          Value(guild["people"])
              .push(Value::object({{"id", role["id"]}, {"post", int(i)}, {"gongxian", 1200}}));
        role.set("guild", guild["id"]);
        role.set("guildName", guild["name"]);
      }
    }
  }
  void live() {
    for (const Value& guild : all()) {
      for (const char* side : {"wars", "allies"}) {
        std::vector<int64_t> over;
        for (auto [id, since] : guild[side].items())
          if (now() - since.i() > lasts) over.push_back(std::stoll(std::string(id)));
        for (int64_t id : over) relate(guild, find(all(), id), side, false);
      }
      play(guild);
      if (!guild.has("strollers") && now() >= guild["visited"].i()) visit(guild);
    }
  }
  // Now and then somebody would like to join the guild of a player who is there.
  void visit(Value guild) {
    constexpr int first = 6, pause = 60;
    bool knows = guild.has("visited");
    guild.set("visited", now() + (knows ? pause : first));
    if (!knows || guild["wants"].size()) return;
    bool there = std::ranges::any_of(guild["people"],
                                     [this](const Value& one) { return realm_.player(one["id"].l()); });
    if (!there) return;
    const Value folk = *readJson(wanderers);
    for (const Value& one : folk) {
      bool free = std::ranges::all_of(
          all(), [&](const Value& other) { return find(other["people"], one["id"].l()).none(); });
      if (free) return want(guild, one);
    }
  }

  Realm& realm_;
  const Ref<Crowd> crowd_;
  std::mt19937 chance_;
};

}  // namespace

void writeGuild(SimpleCmd& to, const Value& role) {
  int64_t id = role["guild"].l();
  to.write(wide(id));
  if (id) to.write("s1." + role["guildName"].s());
}

void guildRules(Realm& realm, Ref<Crowd> crowd) {
  auto all = make<Guilds>(realm, std::move(crowd));
  auto plain = [&realm](int id, auto deed) {  // done, or refused with a code
    realm.on(id, [deed](Guest& guest, SimpleMsg& m) {
      int code = deed(guest, m);
      code ? guest.refuse(m, code) : guest.reply(m);
    });
  };
  plain(100551, [all](Guest& guest, SimpleMsg& m) { return all->create(guest, m.readStr()); });
  plain(100552, [all](Guest& guest, SimpleMsg& m) { return all->apply(guest, m.readStr()); });
  plain(100569, [all](Guest& guest, SimpleMsg& m) { return all->decide(guest, m.readInt(), true); });
  plain(100565, [all](Guest& guest, SimpleMsg& m) { return all->decide(guest, m.readInt(), false); });
  plain(100558, [all](Guest& guest, SimpleMsg& m) {
    int64_t who = idOf(m);
    return all->appoint(guest, who, m.readInt());
  });
  plain(100563, [all](Guest& guest, SimpleMsg& m) { return all->handOver(guest, idOf(m)); });
  plain(100556, [all](Guest& guest, SimpleMsg& m) { return all->expel(guest, idOf(m)); });
  plain(100560, [all](Guest& guest, SimpleMsg& m) { return all->set(guest, "desc", m.readStr()); });
  plain(100430, [all](Guest& guest, SimpleMsg& m) { return all->set(guest, "auto", m.readInt() == 0); });
  plain(100568, [all](Guest& guest, SimpleMsg&) { return all->quit(guest, false); });
  plain(100557, [all](Guest& guest, SimpleMsg&) { return all->quit(guest, true); });
  plain(100535, [all](Guest& guest, SimpleMsg& m) { return all->declare(guest, idOf(m)); });
  plain(100524, [all](Guest& guest, SimpleMsg& m) { return all->propose(guest, idOf(m)); });
  plain(100525, [all](Guest& guest, SimpleMsg& m) { return all->answer(guest, idOf(m), true); });
  plain(100526, [all](Guest& guest, SimpleMsg& m) { return all->answer(guest, idOf(m), false); });

  plain(100590, [all](Guest& guest, SimpleMsg& m) { return all->deposit(guest, m); });
  plain(100587, [all](Guest& guest, SimpleMsg& m) { return all->fetch(guest, m); });
  plain(100589, [all](Guest& guest, SimpleMsg& m) { return all->destroy(guest, m); });
  realm.on(100591, [all](Guest& guest, SimpleMsg& m) { all->stored(guest, m); });

  plain(100629, [all](Guest& guest, SimpleMsg& m) {
    m.readInt();  // the kind of money
    int amount = m.readInt();
    return all->wrap(guest, amount, m.readInt());
  });
  plain(100630, [all](Guest& guest, SimpleMsg& m) { return all->unwrap(guest, m.readInt()); });
  plain(100586, [all](Guest& guest, SimpleMsg& m) { return all->donate(guest, m.readInt()); });
  realm.on(101105, [all](Guest& guest, SimpleMsg& m) {
    int type = m.readInt(), code = all->raise(guest, type);
    code ? guest.refuse(m, code) : guest.reply(m, type);
  });

  realm.on(100634, [all](Guest& guest, SimpleMsg& m) { all->packets(guest, m); });
  realm.on(101122, [all](Guest& guest, SimpleMsg& m) { all->built(guest, m); });
  realm.on(100554, [all](Guest& guest, SimpleMsg& m) { all->summary(guest, m); });
  realm.on(100566, [all](Guest& guest, SimpleMsg& m) { all->people(guest, m); });
  realm.on(100564, [all](Guest& guest, SimpleMsg& m) { all->wants(guest, m); });
  realm.on(100559, [all](Guest& guest, SimpleMsg& m) { all->list(guest, m); });
  realm.on(100594, [all](Guest& guest, SimpleMsg& m) { all->news(guest, m); });
  realm.on(100539, [all](Guest& guest, SimpleMsg& m) { all->relations(guest, m, "wars"); });
  realm.on(100536, [all](Guest& guest, SimpleMsg& m) { all->relations(guest, m, "allies"); });
  realm.on(100523, [all](Guest& guest, SimpleMsg& m) { all->asked(guest, m); });

  realm.effect("league_money", [all](Guest& guest, const Value& value, int count) {
    return all->give(guest, value.i() * count, 0);
  });
  realm.effect("league_merit", [all](Guest& guest, const Value& value, int count) {
    return all->give(guest, 0, value.i() * count);
  });
}
