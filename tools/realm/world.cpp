// What every character in the game can do.
#include "Realm.h"

void Realm::worldRules() {
  // Heard, and not answered: settings, the scene is ready, who stands on the line, kind of device, back
  // again.
  for (int id : {100007, 100009, 100018, 100687, 100905}) on(id, [](Guest&, SimpleMsg&) {});

  on(100101, [this](Guest& guest, SimpleMsg& m) {  // a step; only a wrong one would be answered
    Character me(*this, guest);
    m.readInt();  // speed
    m.readInt();  // walks or runs
    for (int left = m.readCount(4); left > 0; --left) {
      me.data.set("x", m.readShort());
      me.data.set("y", m.readShort());
    }
    changed();
  });
  on(100301, [this](Guest& guest, SimpleMsg& m) { Character(*this, guest).sendContainer(m, m.readInt()); });
}
