#pragma once
#include <functional>

#include "net/rtmp/Stream.h"
#include "platform/Socket.h"

class RtmpServer;

// One connection to the server.
class RtmpClient : public RtmpPeer {
 public:
  RtmpClient(RtmpServer& server, Ref<Socket> socket);

  int port() const { return socket_->peerPort(); }  // the other side's
  bool isConnected() const { return socket_->isConnected(); }
  void sendPacket(const RtmpPacket& packet) override;

 private:
  void received();
  void closed();
  void recv(RtmpPacket& packet);
  void onRecvDataPakcet(RtmpPacket& packet);
  void onConnect(const Value& about);
  void onPublish(uint32_t stream, double transaction, const std::string& name, const std::string& type);
  void onPlay(uint32_t stream, double transaction, const std::string& name);
  void onCloseStream(uint32_t stream, double transaction);
  void answer(const char* name, double transaction, const Value& argument, uint32_t channel = 3,
              uint32_t stream = 0);
  void status(double transaction, const char* code, uint32_t channel, uint32_t stream);

  RtmpServer& server_;
  Ref<Socket> socket_;
  ClientHandShake handShake_;
  RtmpDecoder decoder_;
  RtmpEncoder encoder_;
  uint32_t bytesIn_ = 0;  // since it was accepted
  uint32_t objectEncoding_ = 0;
  bool connected_ = false;  // the server wants it
};

// A small media server (RTMP) inside the app, on this machine's loopback address alone. It records what is
// published with the type "record".
class RtmpServer : public Counted {
 public:
  static constexpr int usualPort = 1935;

  bool listen(int port = usualPort);  // any free one when that is taken
  int port() const { return door_->port(); }

  std::function<bool(const RtmpClient&)> accepts;  // any program on the device can knock; unset: all
  Ref<Stream> streams = make<Stream>();

 private:
  friend class RtmpClient;
  void serve(Ref<Socket> socket);

  Ref<ListeningSocket> door_ = make<ListeningSocket>();
  std::vector<Ref<RtmpClient>> mClients_;
};
