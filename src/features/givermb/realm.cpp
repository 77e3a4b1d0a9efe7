// Who has found a piece of equipment first: whoever has one, the people who stroll as well as players. The
// settings "finders" list the pieces.
#include "realm/Realm.h"
#include "data/table/Definitions.h"
#include "realm/Crowd.h"

const Rules firstFinderRules([](Realm& realm, const Ref<Crowd>& crowd) {
  realm.on(101815, [&realm, crowd](Guest& guest, SimpleMsg& m) {
    SimpleCmd answer = Guest::answerTo(m);
    const Value& all = realm.blocks["finders"];
    answer.write(int(all.size()));
    for (auto [name, piece] : all.items()) {
      const int cid = Value(name).i();
      const ItemRow& item = Definitions::getItem(cid);
      answer.write(cid).write(item.name).write(item.lvl).write(piece["prizes"].i());
      answer.write(int(piece["things"].size()));
      for (const Value& thing : piece["things"]) answer.write(thing[0].i()).write(thing[1].i());
      std::vector<int64_t> found;
      crowd->person([&](const Value& role) {
        for (const Value& one : role["items"])
          if (one["cid"].i() == cid) {
            found.push_back(role["id"].l());
            break;
          }
        return int(found.size()) == piece["prizes"].i();
      });
      answer.write(int(found.size()));
      for (int64_t id : found) answer.write(wide(id));
    }
    guest.send(answer);
  });
});
