// The days on which somebody was there to try the game. Who asks, is there today.
#include "realm/Realm.h"
#include "data/time/DateUtil.h"
#include "realm/Activities.h"

namespace {

const Rules betaRules([](Realm&, const Ref<Crowd>&) {
  constexpr int days = 1201, online = 1202;
  activity({.id = days, .reached = [](Character& me, const Value&, int row) {
              if (!me.data.has("tested")) me.data.set("tested", Value::object());
              Value(me.data["tested"]).set(std::to_string(DateUtil::getSevertTime()), true);
              return int(me.data["tested"].size()) > row;
            }});
  activity({.id = online, .daily = true});
});

}  // namespace
