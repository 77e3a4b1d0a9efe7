#include "game/BaseControl.h"

#include "game/ErrAlert.h"
#include "net/ConnectionManager.h"

BaseControl::BaseControl() : con(&ConnectionManager::gate()) {}

void BaseControl::onReply(int id, Handler<SimpleMsg&> handler) {
  con->listen(id, on(this, [handler](SimpleMsg& m) {
                if (int why = m.refusal())
                  ErrAlert::AlertCode(why);
                else
                  handler(m);
              }));
}
