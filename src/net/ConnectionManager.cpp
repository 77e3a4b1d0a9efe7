#include "net/ConnectionManager.h"

#include "base/Type.h"
#include "net/ServerConfig.h"

namespace {
Ref<ZRnet> current;
Ref<Connection> chatConnection;
}  // namespace

void ConnectionManager::setManager(Ref<ZRnet> manager) { current = std::move(manager); }
ZRnet* ConnectionManager::getManager() { return current; }

MainConnection& ConnectionManager::gate() {
  static auto* nobody = new Ref<MainConnection>(make<MainConnection>());
  return current ? current->gate() : **nobody;
}

Connection& ConnectionManager::chat() {
  if (!chatConnection) chatConnection = make<Connection>();
  return *chatConnection;
}

void ConnectionManager::dispose() {
  if (chatConnection) chatConnection->close();
  chatConnection = nullptr;
  if (current) current->dispose();
  current = nullptr;
}

// For scripts.
static const Type& type =
    Type::add("ConnectionManager").scripts().members<&ConnectionManager::gate, &ConnectionManager::chat>();
static const Type& connection =
    Type::add<Connection>("Connection")
        .scripts()
        .value<&Connection::events>("events")
        .members<&Connection::listen, &Connection::forget, &Connection::Send, &Connection::IsConnect>();
static const Type& command = Type::add<SimpleCmd>("SimpleCmd")
                                 .scripts()
                                 .constructor<SimpleCmd, int>()
                                 .members<&SimpleCmd::TypeId, &SimpleCmd::writeInt, &SimpleCmd::writeShort,
                                          &SimpleCmd::writeInt64, &SimpleCmd::writeStr>();
static const Type& message =
    Type::add<SimpleMsg>("SimpleMsg")
        .scripts()
        .members<&SimpleMsg::TypeId, &SimpleMsg::ok, &SimpleMsg::ErrorCode, &SimpleMsg::refusal,
                 &SimpleMsg::readInt, &SimpleMsg::readAmount, &SimpleMsg::readShort, &SimpleMsg::readStr,
                 &SimpleMsg::readLines, &SimpleMsg::readText, &SimpleMsg::readInt64, &SimpleMsg::hasNext,
                 &SimpleMsg::whole>()
        .method<&SimpleMsg::readCount>("readCount", 1);
static const Type& server = Type::add("ServerConfig")
                                .scripts()
                                .setting("userID", ServerConfig::userID)
                                .setting("server", ServerConfig::server)
                                .setting("chatServer", ServerConfig::chatServer)
                                .setting("port", ServerConfig::port)
                                .setting("chatPort", ServerConfig::chatPort)
                                .setting("isp", ServerConfig::isp)
                                .setting("vd", ServerConfig::vd)
                                .setting("cm", ServerConfig::cm)
                                .setting("pid", ServerConfig::pid)
                                .setting("lianfu", ServerConfig::lianfu)
                                .setting("res", ServerConfig::res)
                                .setting("icon", ServerConfig::icon)
                                .setting("map", ServerConfig::map)
                                .setting("player", ServerConfig::player)
                                .setting("effect", ServerConfig::effect)
                                .setting("serverErr", ServerConfig::serverErr)
                                .setting("serverRest", ServerConfig::serverRest)
                                .setting("viduan", ServerConfig::viduan)
                                .setting("Anti_addiction", ServerConfig::Anti_addiction);
