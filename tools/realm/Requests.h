#pragma once
#include <functional>

#include "realm/Realm.h"

// What characters ask for: a function for each rule, which answers by itself or says why not, and a table of
// them at the end of the file.
//   int putOn(Character& me, Guest& guest, SimpleMsg& m);
//   constexpr std::pair<int, int (*)(Character&, Guest&, SimpleMsg&)> requests[] = {{100252, putOn}, ...};
//   const Rules itemRules([](Realm& realm, const Ref<Crowd>&) { answer(realm, requests); });
// They may be methods, or have somebody before the character who keeps what they share: answer(realm,
// requests, shore).
template <class Rule, size_t n, class... Keeper>
void answer(Realm& realm, const std::pair<int, Rule> (&requests)[n], const Ref<Keeper>&... keeper) {
  for (auto [id, rule] : requests)
    realm.on(id, [&realm, rule = rule, keeper...](Guest& guest, SimpleMsg& m) {
      Character me(realm, guest);
      if (int code = std::invoke(rule, *keeper..., me, guest, m)) guest.refuse(m, code);
    });
}
