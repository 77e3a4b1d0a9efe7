#include "game/BaseControl.h"

#include "game/ErrAlert.h"
#include "net/ConnectionManager.h"

BaseControl::BaseControl() : con(&ConnectionManager::gate()) {}

void BaseControl::onReply(int id, Handler<SimpleMsg&> handler) {
  con->listen(id, on(this, [handler](SimpleMsg& m) {
                if (m.ok())
                  handler(m);
                else
                  ErrAlert::AlertCode(m.ErrorCode());
              }));
}
