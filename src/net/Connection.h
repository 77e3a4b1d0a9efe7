#pragma once
#include <unordered_map>
#include <vector>

#include "base/EventBus.h"
#include "net/SimpleCmd.h"
#include "net/SimpleMsg.h"
#include "platform/GameTimer.h"
#include "platform/Socket.h"

// What happens to connections.
namespace ConnectEvent {
inline constexpr Event<> CONNECTTED{"connected"};
inline constexpr Event<int> CONNECTION_ERROR{"connectError"};  // the code, 0 for a socket that broke
inline constexpr Event<int> CONNECTPING{"connectping"};        // milliseconds until the server answered
inline constexpr Event<> M_CONNECTTED{"mConnected"};           // the scene's line knows the character
}  // namespace ConnectEvent

// A connection to one game server. Messages go to whoever listens for their id, in the order of their
// registration.
//   connection->listen(500002, on<&Roles::created>(this));
//   connection->Send(SimpleCmd(100002).writeStr(name));
class Connection : public Counted {
 public:
  static constexpr int heartLost = -1555;  // the error code of a server that stopped answering

  Connection();

  EventBus events;  // ConnectEvent

  void listen(int id, Handler<SimpleMsg&> handler);  // the same handler once
  void forget(int id, const Handler<SimpleMsg&>& handler);

  // False, and nothing happens, when it is connected to that very address.
  bool connect(const std::string& host, int port);
  void Send(const SimpleCmd& cmd);  // dropped while not connected
  virtual void close();             // tells nobody
  bool IsConnect() const { return socket_->isConnected(); }

  // Asks the server whether it is there, five seconds after each answer, and gives it up after ten without
  // one.
  void setAutoConnect(bool keepsHeart) { keepsHeart_ = keepsHeart; }
  void sendHeart();
  virtual void check();  // asks now, unless it has just done so: the app was away

  virtual void heard(SimpleMsg& message);  // tells it to its listeners; the server's messages come here

 protected:
  virtual void failed(int code);
  bool answersHeart_ = true;  // a server that never answers one is not lost for it

 private:
  void connected();
  void closed(const std::string& reason);
  void frame();
  bool tell(int64_t milliseconds);
  void heartAnswered(const SimpleMsg& message);
  void second();

  Ref<Socket> socket_ = make<Socket>();
  std::string host_;
  int port_ = 0;
  Bytes stream_;        // arrived and not told yet
  size_t used_ = 0;     // of the stream
  unsigned visit_ = 0;  // changes when the connection is closed while its messages are told
  std::unordered_map<int, std::vector<Handler<SimpleMsg&>>> listeners_;

  bool keepsHeart_ = false;
  bool waits_ = false;                              // for the heart's answer
  Ref<GameTimer> seconds_ = make<GameTimer>(1000);  // of running frames: an app that stood still lost nobody
  int quiet_ = 0;                                   // seconds since the last question or answer
  int64_t sentAt_ = 0;
};

// The connection to the gate. It also owns the one to the server of the scene the character is in, and tells
// its messages as its own: features listen here alone. What they send goes to the gate.
class MainConnection : public Connection {
 public:
  MainConnection() { setAutoConnect(true); }

  Int64 roleId;  // the own character

  // Makes the server of a scene the current one. False when it is connected already; else M_CONNECTTED
  // follows.
  bool mConnect(const std::string& host, int port);
  void close() override;
  void check() override;

 private:
  class SceneConnection;
  void bound();

  Ref<Connection> scene_;
  std::string sceneKey_;
};
