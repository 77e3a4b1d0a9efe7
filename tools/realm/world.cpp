// What every character in the game can do.
#include "Realm.h"
#include "Town.h"

void Realm::worldRules() {
  // Heard, and not answered: settings, who stands on the line, kind of device, back again.
  for (int id : {100007, 100018, 100687, 100905}) on(id, [](Guest&, SimpleMsg&) {});

  auto town = make<Town>(*this);
  on(100009, [town](Guest& guest, SimpleMsg&) { town->enter(guest); });  // its scene is ready
  on(100101, [this, town](Guest& guest, SimpleMsg& m) {  // a step; only a wrong one would be answered
    Character me(*this, guest);
    m.readInt();  // speed
    m.readInt();  // walks or runs
    std::vector<Point> cells;
    for (int left = m.readCount(4); left > 0; --left) {
      double x = m.readShort();
      cells.push_back({x, double(m.readShort())});
    }
    if (cells.empty()) return;
    me.data.set("x", int(cells.back().x));
    me.data.set("y", int(cells.back().y));
    town->walk(guest, cells);
    changed();
  });
  on(100301, [this](Guest& guest, SimpleMsg& m) { Character(*this, guest).sendContainer(m, m.readInt()); });
}
