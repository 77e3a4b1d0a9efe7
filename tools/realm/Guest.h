#pragma once
#include <deque>

#include <functional>
#include <vector>
#include "net/SimpleCmd.h"
#include "net/SimpleMsg.h"
#include "platform/Socket.h"

class Realm;

// Ids travel as two halves.
inline Int64 wide(int64_t id) { return {uint32_t(id), uint32_t(id >> 32)}; }
inline int64_t readId(SimpleMsg& m) { return int64_t(m.readInt64().value()); }

// One client on one of the game's servers.
class Guest : public Counted {
 public:
  Guest(Realm& realm, Ref<Socket> socket, int server);

  const int server;     // Realm::Server
  std::string account;  // once it entered
  int place = 1;        // which of Realm::places it came to, from 1
  int role = -1;        // index of its character in play
  int64_t talks = 0;    // on the chat's server: the id of who does

  // The reply to a request is its id + 400000, or + 500000 on the chat server; fields are written by their
  // types.
  template <class... Fields>
  void reply(const SimpleMsg& request, const Fields&... fields) {
    SimpleCmd answer = answerTo(request);
    (answer.write(fields), ...);
    send(answer);
  }
  void refuse(const SimpleMsg& request, int code) { send(answerTo(request, code)); }
  void answer(const SimpleMsg& request, int code) { send(answerTo(request, code)); }  // 0: done
  template <class... Fields>
  void push(int id, const Fields&... fields) {
    SimpleCmd message(id);
    (message.write(fields), ...);
    send(message);
  }
  // For bodies that take a loop.
  static SimpleCmd answerTo(const SimpleMsg& request, int code = 0);
  void send(const SimpleCmd& message);
  void close(int code = 0);  // why, which it reads first
  bool here() const { return !leaves_ && socket_->isConnected(); }

 private:
  void received();
  void work();
  void post();

  Realm& realm_;
  Ref<Socket> socket_;
  std::deque<std::pair<int64_t, Bytes>> late_;  // what is under way, and when it arrives
  Ref<Guest> leaves_;                           // itself, until it has read why
};
