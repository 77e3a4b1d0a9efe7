// What every character in the game can do.
#include "Crowd.h"
#include "Realm.h"

void Realm::worldRules() {
  // Heard, and not answered: settings, who stands on the line, kind of device, back again.
  for (int id : {100007, 100018, 100687, 100905}) on(id, [](Guest&, SimpleMsg&) {});

  auto crowd = make<Crowd>(*this);
  on(100009, [crowd](Guest& guest, SimpleMsg&) { crowd->enter(guest); });  // its scene is ready
  on(100010, [crowd](Guest& guest, SimpleMsg& m) { crowd->tellOf(guest, int64_t(m.readInt64().value())); });
  on(100101, [this, crowd](Guest& guest, SimpleMsg& m) {  // a step; only a wrong one would be answered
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
    crowd->walk(guest, cells);
    changed();
  });
  on(100102, [this, crowd](Guest& guest, SimpleMsg& m) {  // through an exit
    struct Door {
      int from, to, x, y;
    };
    constexpr Door doors[] = {{10100, 10200, 28, 7}, {10200, 10100, 32, 34}};
    Value me = Character(*this, guest).data;
    int to = m.readInt();
    for (const Door& door : doors) {
      if (door.from != me["scene"].i() || door.to != to) continue;
      crowd->leave(guest);
      me.set("scene", to);
      me.set("x", door.x);
      me.set("y", door.y);
      changed();
      return guest.reply(m, to, int16_t(door.x), int16_t(door.y));
    }
    guest.refuse(m, -1211);
  });
  for (int id : {100103, 100104})
    on(id, [crowd](Guest& guest, SimpleMsg& m) {
      guest.reply(m, Int64());
      crowd->strike(guest, m, m.TypeId() == 100104);
    });
  on(100206, [this](Guest& guest, SimpleMsg& m) {  // whom it fights
    constexpr int fights = 5;
    int mode = m.readInt();
    guest.reply(m);
    guest.push(800004, Character(*this, guest).id(), fights, mode);
  });
  itemRules(crowd);
}
