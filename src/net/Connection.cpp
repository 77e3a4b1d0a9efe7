#include "net/Connection.h"

#include <algorithm>

#include "base/Clock.h"
#include "base/Log.h"
#include "base/Loop.h"
#include "data/ServerClock.h"
#include "net/Frame.h"

namespace {
constexpr int heartRequest = 999999, heartReply = 999998;
constexpr double heartEvery = 5000, heartPatience = 10000;
constexpr double longestFrame = 250;  // a longer one means that the app stood still, not the server
constexpr int mostWork = 4;           // milliseconds of a frame for messages
}  // namespace

Connection::Connection() {
  socket_->connected = on<&Connection::connected>(this);
  socket_->received = on<&Connection::received>(this);
  socket_->closed = on(this, [this](const std::string& reason) {
    Log::warn("连接错误", host_ + "_" + std::to_string(port_), reason);
    failed(0);
  });
}

void Connection::listen(int id, Handler<SimpleMsg&> handler) {
  auto& list = listeners_[id];
  std::erase_if(list, [](auto& other) { return !other; });
  if (std::ranges::find(list, handler) == list.end()) list.push_back(std::move(handler));
}

bool Connection::connect(const std::string& host, int port) {
  if (IsConnect() && host == host_ && port == port_) return false;
  Log::log("连接服务器", host, port);
  host_ = host;
  port_ = port;
  socket_->connect(host, port);
  return true;
}

void Connection::close() {
  ++visit_;
  socket_->close();
  Loop::remove(on<&Connection::frame>(this));
}

void Connection::failed(int code) {
  close();
  events.SendEvent(ConnectEvent::CONNECTION_ERROR, code);
}

void Connection::Send(const SimpleCmd& cmd) {
  if (!IsConnect()) return;
  if (auto frame = Frame::write(cmd, ServerClock::lastSeconds()))
    socket_->send(*frame);
  else
    Log::error("request too long", cmd.TypeId(), cmd.body.size());
}

void Connection::connected() {
  waits_ = false;
  sinceHeart_ = heartEvery;  // the first question goes out with the next frame
  lastFrame_ = Clock::now();
  Loop::add(Loop::Phase::input, on<&Connection::frame>(this));
  events.SendEvent(ConnectEvent::CONNECTTED);
}

void Connection::frame() {
  double passed = std::min<double>(double(Clock::now() - lastFrame_), longestFrame);
  lastFrame_ = Clock::now();
  if (!socket_->input.empty()) received();  // what an earlier frame had no time for
  if (!keepsHeart_ || !IsConnect()) return;
  sinceHeart_ += passed;
  if (waits_ && sinceHeart_ > heartPatience) return failed(heartLost);
  if (!waits_ && sinceHeart_ >= heartEvery) sendHeart();
}

void Connection::sendHeart() {
  waits_ = keepsHeart_ && answersHeart_;
  sinceHeart_ = 0;
  sentAt_ = Clock::now();
  Send(SimpleCmd(heartRequest));
}

void Connection::check() {
  if (IsConnect() && !waits_) sendHeart();
}

void Connection::heartAnswered(const SimpleMsg& message) {
  waits_ = false;
  sinceHeart_ = 0;
  if (message.head[2] > 0) ServerClock::set(int64_t(message.head[2]) * 1000);
  events.SendEvent(ConnectEvent::CONNECTPING, int(Clock::now() - sentAt_));
}

void Connection::received() {
  // Taken out of the socket: a handler may close it or connect it anew, and what is left here is then
  // nobody's.
  Bytes stream = std::move(socket_->input);
  socket_->input.clear();
  const unsigned visit = ++visit_;
  int64_t start = Clock::now();
  size_t used = 0;
  std::optional<Frame::Message> message;
  Frame::Next next = Frame::Next::wait;
  while (Clock::now() - start < mostWork &&
         (next = Frame::read(stream, used, message)) == Frame::Next::frame) {
    if (!message) continue;
    SimpleMsg msg(message->head, message->body);
    if (msg.TypeId() == heartReply)
      heartAnswered(msg);
    else
      heard(msg);
    if (visit != visit_) return;
  }
  if (next == Frame::Next::broken) {
    Log::warn("the server's words make no sense", host_, port_);
    return failed(0);
  }
  socket_->input.assign(stream.begin() + long(used), stream.end());
}

void Connection::heard(SimpleMsg& message) {
  auto found = listeners_.find(message.TypeId());
  if (found == listeners_.end()) {
    Log::log("网络消息", message.TypeId(), "没有被处理");
    return;
  }
  // Each reads the message from its start; a copy, since a handler may listen or forget.
  for (const Handler<SimpleMsg&>& handler : std::vector(found->second)) {
    SimpleMsg own(message.head, message.body);
    try {
      handler(own);
    } catch (const std::exception& error) {
      Log::error("message handler failed", message.TypeId(), error.what());
    }
  }
}

class MainConnection::SceneConnection : public Connection {
 public:
  explicit SceneConnection(MainConnection& gate) : gate_(&gate) {
    setAutoConnect(true);
    answersHeart_ = false;
  }

 private:
  void heard(SimpleMsg& message) override {
    if (gate_) gate_->heard(message);
  }
  void failed(int code) override {
    close();
    if (!gate_) return;
    gate_->close();
    gate_->events.SendEvent(ConnectEvent::CONNECTION_ERROR, 0);
  }
  Weak<MainConnection> gate_;
};

bool MainConnection::mConnect(const std::string& host, int port) {
  std::string key = host + "_" + std::to_string(port);
  if (key != sceneKey_ || !scene_) {
    if (scene_) scene_->close();
    scene_ = make<SceneConnection>(*this);
    scene_->events.pushMeagss(ConnectEvent::CONNECTTED, on<&MainConnection::bound>(this));
    sceneKey_ = key;
  }
  return scene_->connect(host, port);
}

void MainConnection::bound() {
  scene_->Send(SimpleCmd(100018).writeInt64(roleId));
  events.SendEvent(ConnectEvent::M_CONNECTTED);
}

void MainConnection::close() {
  Connection::close();
  if (scene_) scene_->close();
  scene_ = nullptr;
  sceneKey_.clear();
}

void MainConnection::checkAll() {
  check();
  if (scene_) scene_->check();
}
