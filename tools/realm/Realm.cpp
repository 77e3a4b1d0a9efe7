#include "Realm.h"

#include <algorithm>

#include "base/Clock.h"
#include "base/Log.h"
#include "base/Loop.h"
#include "base/Text.h"
#include "format/Json.h"
#include "platform/Crypto.h"
#include "platform/NRTUtils.h"

Guest::Guest(Realm& realm, Ref<Socket> socket, int server)
    : server(server), realm_(realm), socket_(std::move(socket)) {
  socket_->received = on<&Guest::received>(this);
}

void Guest::received() {
  size_t used = 0;
  std::optional<Frame::Message> message;
  Bytes stream = std::move(socket_->input);
  socket_->input.clear();
  Frame::Next next;
  while ((next = Frame::read(stream, used, message)) == Frame::Next::frame) {
    if (!message) continue;
    SimpleMsg request(message->head, message->body);
    realm_.heard(*this, request);
    if (!here()) return;
  }
  if (next == Frame::Next::broken) return close();
  socket_->input.assign(stream.begin() + long(used), stream.end());
}

SimpleCmd Guest::reply(const SimpleMsg& request, int code) {
  SimpleCmd answer(request.TypeId() + (request.TypeId() >= 400000 ? 500000 : 400000));
  answer.head[2] = code ? 1 : 0;
  answer.head[5] = code;
  return answer;
}

void Guest::send(SimpleCmd message) {
  if (realm_.trouble.silent) return;
  auto frame = Frame::write(message, int32_t(Clock::wall() / 1000));
  if (!frame) return;
  if (int length = std::exchange(realm_.trouble.wrongLength, -1); length >= 0)
    (*frame)[0] = uint8_t(length), (*frame)[1] = uint8_t(length >> 8);
  int cut = std::exchange(realm_.trouble.cutAfter, -1);
  socket_->send(cut < 0 ? ByteView(*frame) : ByteView(*frame).first(std::min(size_t(cut), frame->size())));
  if (cut >= 0) close();
}

bool Realm::start(int port) {
  if (auto text = stateFile.empty() ? std::nullopt : NRTUtils::readString(stateFile)) {
    auto json = readJson(*text);
    if (json && (*json)["accounts"].isObject()) state = *json;
  }
  for (auto [name, account] : state["accounts"].items())
    for (const Value& role : account["roles"]) lastId_ = std::max(lastId_, uint64_t(role["id"].l()));
  webRules();
  gameRules();
  bool good = web->listen(port);
  for (int i = 0; i < 4; ++i) {
    doors_[i] = make<ListeningSocket>();
    doors_[i]->accepted = ::on(this, [this, i](Ref<Socket> socket) {
      std::erase_if(guests_, [](auto& guest) { return !guest->here(); });
      guests_.push_back(make<Guest>(*this, socket, i));
    });
    good = doors_[i]->listen(port ? port + 1 + i : 0) && good;
  }
  return good;
}

void Realm::closeAll(int code) {
  for (auto& guest : std::exchange(guests_, {})) {
    if (code) {
      SimpleCmd last(999999);
      last.head[5] = code;
      guest->send(last);
    }
    guest->close();
  }
}

void Realm::heard(Guest& guest, SimpleMsg& message) {
  if (message.TypeId() == 999999) {
    SimpleCmd beat(999998);
    beat.head[2] = int32_t(Clock::wall() / 1000);
    return guest.send(beat);
  }
  auto rule = rules_.find(message.TypeId());
  if (rule != rules_.end()) return rule->second(guest, message);
  guest.send(Guest::reply(message));
}

void Realm::addReplies(const Value& replies) {
  for (auto [id, fields] : replies.items()) {
    Value copy = fields;
    on(toNumber(id), [copy](Guest& guest, SimpleMsg& request) {
      SimpleCmd answer = Guest::reply(request);
      for (const Value& field : copy) {
        std::string_view kind = field[0].text();
        if (kind == "int") answer.writeInt(field[1].i());
        if (kind == "short") answer.writeShort(field[1].i());
        if (kind == "str") answer.writeStr(field[1].text());
        if (kind == "id") answer.writeInt64({uint32_t(field[1].l()), uint32_t(field[1].l() >> 32)});
      }
      guest.send(answer);
    });
  }
}

Value Realm::account(const std::string& name) {
  Value accounts = state["accounts"];
  if (!accounts.has(name)) accounts.set(name, Value::object({{"roles", Value::list()}}));
  return accounts[name];
}

void Realm::changed() {
  if (!stateFile.empty()) Loop::timer.doOnce(500, ::on<&Realm::write>(this));
}
void Realm::write() { NRTUtils::writeString(stateFile, writeJson(state, 1)); }

// Web service and resource server
// -----------------------------------------------------------------------------------

void Realm::webRules() {
  web->answer = [this](const WebServer::Request& request) -> WebServer::Answer {
    if (request.path.starts_with("/phonetool/") && request.path.ends_with(".aspx"))
      return page(request.path.substr(11, request.path.size() - 16), request.query);
    if (!request.path.starts_with("/res/")) return {404, {}};
    std::string path = request.path.substr(5);
    auto file = NRTUtils::isSafePath(path) ? NRTUtils::readByte(files + path) : std::nullopt;
    return file ? WebServer::Answer{200, std::move(*file)} : WebServer::Answer{404, {}};
  };
}

WebServer::Answer Realm::page(const std::string& name, const std::map<std::string, std::string>& query) {
  auto asked = [&](const char* key) {
    auto found = query.find(key);
    return found == query.end() ? std::string() : found->second;
  };
  auto json = [](const Value& value) {
    std::string text = writeJson(value);
    return WebServer::Answer{200, Bytes(text.begin(), text.end())};
  };
  // The name of an account stands in its token, with a mark that only this realm can make.
  auto tokenOf = [](const std::string& who) {
    return who + "." + Crypto::hex(Crypto::hmacSha1(bytesOf("realm"), bytesOf(who))).substr(0, 16);
  };
  auto holder = [&](const std::string& token) {
    std::string who = token.substr(0, token.rfind('.'));
    return !token.empty() && tokenOf(who) == token ? who : std::string();
  };

  if (name == "ver") return json(Value::object({{"version", Value::object({{"verNum", "1.0.3"}})}}));
  if (name == "GetServerList") {
    Value list = Value::list();
    for (const char* title : {"雾起青石", "云深不知处", "赤水渡"}) {
      list.push(Value::object({{"Name", title},
                               {"isp", int(list.size()) + 1},
                               {"open_time", Clock::wall() - 86400000LL * (1 + int64_t(list.size()) * 30)},
                               {"server_statue", list.size() ? 0 : trouble.serverState},
                               {"login_type", "true"},
                               {"my_service", list.size() == 0},
                               {"server", "127.0.0.1"},
                               {"port", port(login)},
                               {"chatserver", "127.0.0.1"},
                               {"chatport", port(chat)},
                               {"res", files.empty() ? "" : url() + "res/"},
                               {"flag", "key"},
                               {"time", std::to_string(Clock::wall() / 1000)},
                               {"cm", 1}}));
    }
    return json(list);
  }
  if (name == "Notice") {
    std::string text =
        trouble.notice.empty() ? "江湖初开，雾锁青石。<br/>愿诸位少侠，踏雾而行。" : trouble.notice;
    return json(Value::list({Value::object({{"Title", "公告"}, {"Context", text}, {"time", "2026-12-22"}})}));
  }
  if (name == "yjauth" || name == "quickauth" || name == "quickauth2") {
    std::string who = asked("quid").empty() ? asked("account") : asked("quid");
    if (who.empty()) return json(Value::object({{"ret", 1}, {"msg", "请输入账号"}}));
    Value known = account(who);
    std::string given = asked("password");
    if (known["password"].none() && !given.empty()) known.set("password", given), changed();
    if (known["password"].s() != given) return json(Value::object({{"ret", 2}, {"msg", "账号或密码错误"}}));
    return json(Value::object(
        {{"ret", 0},
         {"user", Value::object({{"account", who}, {"token", tokenOf(who)}, {"bindPhone", ""}})}}));
  }
  if (name == "check" || name == "getMSList") {
    std::string who = holder(asked("token"));
    if (who.empty()) return json(Value::object({{"ret", 3}, {"msg", "登录已过期，请重新登录"}}));
    return json(Value::object({{"ret", 0}, {"is_test", 1}, {"sid", "1"}, {"list", Value::list()}}));
  }
  return json(Value::object({{"ret", 0}}));
}

// Game servers
// ------------------------------------------------------------------------------------------------------

void Realm::gameRules() {
  auto id = [](const Value& role) { return Int64{uint32_t(role["id"].l()), uint32_t(role["id"].l() >> 32)}; };
  auto writeRoles = [id](SimpleCmd answer, const Value& roles) {
    answer.writeInt(int(roles.size()));
    for (const Value& role : roles)
      answer.writeInt64(id(role))
          .writeStr("s1." + role["name"].s())
          .writeInt(role["lvl"].i())
          .writeInt(role["gender"].i())
          .writeInt(0)
          .writeInt(firstScene)
          .writeShort(role["x"].i())
          .writeShort(role["y"].i())
          .writeInt(role["last"].i())
          .writeInt(role["faction"].i())
          .writeInt(0);
    return answer;
  };

  on(100000, [this](Guest& guest, SimpleMsg& m) {
    SimpleCmd answer = Guest::reply(m, trouble.refuseLogin);
    if (!trouble.refuseLogin) answer.writeStr("localhost").writeInt(port(gate));
    guest.send(answer);
  });
  on(100001, [=, this](Guest& guest, SimpleMsg& m) {
    guest.account = m.readStr();
    SimpleCmd answer = Guest::reply(m, trouble.refuseGate);
    guest.send(trouble.refuseGate ? answer : writeRoles(answer, account(guest.account)["roles"]));
  });
  on(100017, [this](Guest& guest, SimpleMsg& m) {
    SimpleCmd answer = Guest::reply(m).writeInt(2);
    for (int number : {1, 2})
      answer.writeInt(number).writeInt(firstScene).writeStr("localhost").writeInt(port(line));
    guest.send(answer);
  });
  on(100008, [](Guest& guest, SimpleMsg& m) {
    SimpleCmd answer = Guest::reply(m);
    for (int value : {4, 1, 2, 1, 1, 1, 50, 50, 1, 1, 1, 1, 1}) answer.writeInt(value);
    guest.send(answer);
  });
  on(100002, [this](Guest& guest, SimpleMsg& m) {
    std::string name = m.readStr();
    int gender = m.readInt(), faction = m.readInt(), code = trouble.refuseName;
    Value roles = account(guest.account)["roles"];
    for (auto [who, other] : state["accounts"].items())
      for (const Value& role : other["roles"])
        if (role["name"] == Value(name)) code = -1103;
    if (roles.size() >= 3) code = -1102;
    SimpleCmd answer = Guest::reply(m, code);
    if (!code) {
      roles.push(Value::object({{"id", ++lastId_},
                                {"name", name},
                                {"gender", gender},
                                {"faction", faction},
                                {"lvl", 1},
                                {"x", 24},
                                {"y", 30},
                                {"last", Clock::wall() / 1000}}));
      changed();
      answer.writeInt(firstScene).writeShort(24).writeShort(30);
    }
    guest.send(answer);
  });
  on(100003, [this](Guest& guest, SimpleMsg& m) {
    account(guest.account)["roles"];
    Value roles = account(guest.account)["roles"];
    int index = m.readInt();
    bool there = index >= 0 && index < int(roles.size());
    if (there) roles.erase(size_t(index)), changed();
    guest.send(Guest::reply(m, there ? 0 : -1104));
  });
  on(100013, [this](Guest& guest, SimpleMsg& m) {
    guest.role = m.readInt();
    guest.send(Guest::reply(m).writeInt(2).writeInt(1).writeInt(120).writeInt(2).writeInt(8));
  });
  on(100014, [=, this](Guest& guest, SimpleMsg& m) {
    guest.send(Guest::reply(m, trouble.refuseLine));
    if (trouble.refuseLine) return;
    Value me = role(guest);
    SimpleCmd data(500004);
    if (me.none() || trouble.refuseRole) {
      data.head[5] = trouble.refuseRole ? trouble.refuseRole : -1105;
      return guest.send(data);
    }
    me.set("last", Clock::wall() / 1000);
    changed();
    int seconds = int(Clock::wall() / 1000);
    data.writeInt64(id(me))
        .writeStr("s1." + me["name"].s())
        .writeInt(me["lvl"].i())
        .writeInt(me["faction"].i());
    data.writeInt64({uint32_t(me["exp"].i()), 0}).writeInt(me["gender"].i()).writeInt(0);
    for (int value : {800, 800, 300, 300}) data.writeInt(value);  // health and mana
    for (int i = 0; i < 9; ++i) data.writeInt(0);                 // what is worn, merit, crime
    data.writeInt(firstScene).writeShort(me["x"].i()).writeShort(me["y"].i()).writeInt(4);
    for (int value : {0, 500, 1000, 5000}) data.writeInt(value);  // the four kinds of money
    data.writeInt(seconds)
        .writeInt(0)
        .writeInt(0)
        .writeInt64({})
        .writeInt(0)
        .writeInt(50)
        .writeInt(50)
        .writeInt(0);
    guest.send(data);
  });
  on(100018, [](Guest&, SimpleMsg&) {});
  on(100101, [this](Guest& guest, SimpleMsg& m) {  // a step is remembered, and needs no answer
    m.readInt();
    m.readInt();
    Value me = role(guest);
    for (int left = m.readCount(4); left > 0 && !me.none(); --left) {
      me.set("x", m.readShort());
      me.set("y", m.readShort());
    }
    changed();
  });
}
