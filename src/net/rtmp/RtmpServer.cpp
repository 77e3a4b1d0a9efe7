#include "net/rtmp/RtmpServer.h"

#include "base/Log.h"
#include "format/Amf0.h"

bool RtmpServer::listen(int port) {
  door_->accepted = on<&RtmpServer::serve>(this);
  return door_->listen(port) || door_->listen(0);
}

void RtmpServer::serve(Ref<Socket> socket) { mClients_.push_back(make<RtmpClient>(*this, socket)); }

RtmpClient::RtmpClient(RtmpServer& server, Ref<Socket> socket) : server_(server), socket_(std::move(socket)) {
  socket_->received = on<&RtmpClient::received>(this);
  socket_->closed = on<&RtmpClient::closed>(this);
}

void RtmpClient::sendPacket(const RtmpPacket& packet) {
  // A header that leaves out the type would have the other side expect other pieces.
  if (packet.rtmpBodyType == RtmpPacket::audio) encoder_ = {};
  socket_->send(encoder_.process(packet));
}

void RtmpClient::received() {
  if (connected_) bytesIn_ += uint32_t(socket_->input.size());
  if (!handShake_.over()) {
    socket_->send(handShake_.process(socket_->input));
    if (!handShake_.over()) return;
  }
  decoder_.push(std::exchange(socket_->input, {}));
  RtmpPacket packet;
  while (isConnected() && decoder_.read(packet, objectEncoding_)) recv(packet);
}

// What was recorded until then is kept.
void RtmpClient::closed() {
  Ref<RtmpClient> self = this;
  server_.streams->deleteStreams(*this);
  std::erase(server_.mClients_, self);
}

void RtmpClient::recv(RtmpPacket& packet) {
  switch (packet.rtmpBodyType) {
    case RtmpPacket::acknowledgement: {
      ByteWriter out(true);
      out.u32(bytesIn_);
      return sendPacket(
          {.rtmpChannel = 2, .rtmpBodyType = packet.rtmpBodyType, .rtmpBody = std::move(out.data)});
    }
    case RtmpPacket::audio:
    case RtmpPacket::video: {
      StreamInfo* stream = server_.streams->find(packet.streamChannel);
      if (stream && stream->streamClient == this) server_.streams->broadcastStream(packet);
      return;
    }
    case RtmpPacket::command3:
    case RtmpPacket::command: return onRecvDataPakcet(packet);
  }
}

void RtmpClient::onRecvDataPakcet(RtmpPacket& packet) {
  if (objectEncoding_ == 3) packet.position = 1;
  std::string name(packet.readObject().text());
  double transaction = packet.readObject().d();
  Value about = packet.readObject();
  if (!packet.whole) return;
  if (name == "connect") return onConnect(about);
  if (!connected_) return;
  if (name == "createStream")
    return answer("_result", transaction, double(server_.streams->createStream(*this)));

  Value first = packet.readObject();
  uint32_t id = name == "deleteStream" ? uint32_t(first.l()) : packet.streamChannel;
  StreamInfo* stream = server_.streams->find(id);
  if (!packet.whole || !stream || stream->streamClient != this) return;
  if (name == "publish") onPublish(id, transaction, first.s(), packet.readObject().s());
  if (name == "play") onPlay(id, transaction, first.s());
  if (name == "closeStream") onCloseStream(id, transaction);
  if (name == "deleteStream") server_.streams->deleteStream(id);
}

void RtmpClient::onConnect(const Value& about) {
  objectEncoding_ = uint32_t(about["objectEncoding"].i());
  connected_ = !server_.accepts || server_.accepts(*this);
  const char* code = connected_ ? "NetConnection.Connect.Success" : "NetConnection.Connect.Rejected";
  answer("_result", connected_,
         Value::object({{"level", "status"},
                        {"code", code},
                        {"objectEncoding", double(objectEncoding_)},
                        {"description", "voice"}}));
  if (connected_) return;
  Log::warn("a stranger wants to record");
  socket_->close();
  closed();
}

void RtmpClient::onPublish(uint32_t id, double transaction, const std::string& name,
                           const std::string& type) {
  bool record = type == "record";
  if (!record && type != "live") return;
  bool taken = server_.streams->hasSamePublishStream(id, name);
  if (!taken) server_.streams->publishStream(id, name, record);
  status(transaction, taken ? "NetStream.Publish.BadName" : "NetStream.Publish.Start", 8, id);
}

void RtmpClient::onPlay(uint32_t id, double transaction, const std::string& name) {
  server_.streams->playStream(id, name);
  status(transaction, "NetStream.Play.Reset", 4, id);
  status(transaction, "NetStream.Play.Start", 5, id);
}

void RtmpClient::onCloseStream(uint32_t id, double transaction) {
  bool publishes = server_.streams->find(id)->streamType;
  status(transaction, publishes ? "NetStream.Unpublish.Success" : "NetStream.Play.Stop", publishes ? 8 : 5,
         id);
  server_.streams->closeStream(id);
}

void RtmpClient::answer(const char* name, double transaction, const Value& argument, uint32_t channel,
                        uint32_t stream) {
  ByteWriter out(true);
  for (const Value& value : {Value(name), Value(transaction), Value(), argument}) writeAmf0(out, value);
  sendPacket({.rtmpChannel = channel,
              .rtmpBodyType = RtmpPacket::command,
              .streamChannel = stream,
              .rtmpBody = std::move(out.data)});
}

void RtmpClient::status(double transaction, const char* code, uint32_t channel, uint32_t stream) {
  answer("onStatus", transaction, Value::object({{"level", "status"}, {"code", code}}), channel, stream);
}
