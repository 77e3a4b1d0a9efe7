#include "net/ConnectionManager.h"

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
