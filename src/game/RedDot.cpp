#include "game/RedDot.h"

#include <cstdlib>
#include <set>

#include "base/Text.h"
#include "game/Feature.h"
#include "game/GlobalVar.h"

namespace {
std::set<std::string>& reasons = GlobalVar::fresh<std::set<std::string>>();

// Its page is there, or its window has none of others.
bool leads(const std::string& reason) {
  std::vector<std::string_view> path = split(reason, ".");
  return path.size() < 3 || Feature::pages(path[0]).empty() || Feature::page(path[0], int(toNumber(path[1])));
}
}  // namespace

void RedDot::set(const std::string& reason, bool on) {
  on = on && leads(reason);
  if (on ? reasons.insert(reason).second : reasons.erase(reason) > 0) SendEvent(EventControl::up_reddot);
}

bool RedDot::lit(const std::string& place) {
  auto first = reasons.lower_bound(place);
  if (first != reasons.end() && *first == place) return true;
  first = reasons.lower_bound(place + ".");
  return first != reasons.end() && first->starts_with(place + ".");
}

int RedDot::first(const std::string& window) {
  int lowest = -1;
  for (auto reason = reasons.lower_bound(window + "."); reason != reasons.end(); ++reason) {
    if (!reason->starts_with(window + ".")) break;
    int page = std::atoi(reason->c_str() + window.size() + 1);
    if (lowest < 0 || page < lowest) lowest = page;
  }
  return lowest;
}

void RedDot::follow(UIBase3D& dot, const std::string& place) {
  auto show = [&dot, place] { dot.setVisible(lit(place)); };
  show();
  pushMeagss(EventControl::up_reddot, on(&dot, show));
}
