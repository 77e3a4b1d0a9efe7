#pragma once
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "WebServer.h"
#include "base/Value.h"
#include "net/Frame.h"
#include "net/SimpleMsg.h"

class Realm;

// One client on one of the game's servers.
class Guest : public Counted {
 public:
  Guest(Realm& realm, Ref<Socket> socket, int server);

  const int server;     // Realm::Server
  std::string account;  // after it entered
  int role = -1;        // index of its character in play

  void send(SimpleCmd message);
  // The reply to a request: its id + 400000, the result, the code of a failure.
  static SimpleCmd reply(const SimpleMsg& request, int code = 0);
  void close() { socket_->close(); }
  bool here() const { return socket_->isConnected(); }

 private:
  void received();
  Realm& realm_;
  Ref<Socket> socket_;
};

// The game's servers on this machine, for playing and for tests: web service, resource server, login server,
// gate, scene lines and chat. It lives in the program's own loop. State is a JSON object, kept in a file when
// asked.
class Realm : public Counted {
 public:
  enum Server { login, gate, line, chat };

  // Listens on port, port + 1 ... for web, login, gate, line and chat; 0: any free ones.
  bool start(int port = 0);
  int webPort() const { return web->port(); }
  int port(Server server) const { return doors_[server]->port(); }
  std::string url() const { return "http://127.0.0.1:" + std::to_string(webPort()) + "/"; }

  Ref<WebServer> web = make<WebServer>();
  std::string files;      // folder that the resource server hands out under "/res/"
  std::string stateFile;  // read by start(), written when something changed
  Value state = Value::object({{"accounts", Value::object()}});

  // How it misbehaves.
  struct Trouble {
    int refuseLogin = 0;  // error codes
    int refuseGate = 0;
    int refuseRole = 0;  // entering with a character
    int refuseLine = 0;
    int refuseName = 0;    // of a new character
    bool silent = false;   // reads and says nothing
    int cutAfter = -1;     // bytes of the next message, then the connection ends
    int wrongLength = -1;  // of the next message
    std::string notice;    // in place of the usual one
    int serverState = 0;   // in the server list: 0 open, 1 under maintenance
  } trouble;

  void closeAll(int code = 0);  // ends every game connection; with a code that is told first

  // Answers requests with an id. A later rule replaces an earlier one; a request without a rule gets an empty
  // success.
  using Rule = std::function<void(Guest&, SimpleMsg&)>;
  void on(int id, Rule rule) { rules_[id] = std::move(rule); }
  // Rules as data: {"101800": [["int", 1], ["str", "x"]]} is a reply with these fields.
  void addReplies(const Value& replies);

  void heard(Guest& guest, SimpleMsg& message);
  Value account(const std::string& name);
  Value role(const Guest& guest) { return account(guest.account)["roles"][guest.role]; }
  void changed();  // the state is written soon

  static constexpr int firstScene = 10100;

 private:
  void webRules();
  void gameRules();
  WebServer::Answer page(const std::string& name, const std::map<std::string, std::string>& query);
  void write();

  Ref<ListeningSocket> doors_[4];
  std::vector<Ref<Guest>> guests_;
  std::map<int, Rule> rules_;
  uint64_t lastId_ = 0;
};
