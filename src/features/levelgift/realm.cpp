// Gifts for levels: whoever begins above one has had it, with all that he begins with.
#include "realm/Realm.h"
#include "realm/Activities.h"

const Rules levelGiftRules([](Realm&, const Ref<Crowd>&) {
  constexpr int gifts = 1006;
  activity({.id = gifts, .had = [](Character& me, const Value& settings, int row) {
              Value known = kept(me, gifts);
              if (!known.has("began")) known.set("began", me.data["lvl"]);
              return settings["level"][row].i() <= known["began"].i();
            }});
});
