#include "ui/stage/Acting.h"

#include <algorithm>
#include <vector>

namespace {
struct Waiting {
  Weak<UIButton> button;
  int answers;
  bool disabled;  // by its window
};
std::vector<Waiting> waiting;  // few

auto find(const UIBase3D& component) {
  return std::ranges::find_if(waiting, [&](const Waiting& one) { return one.button.get() == &component; });
}
}  // namespace

void Acting::await(UIButton& button) {
  std::erase_if(waiting, [](const Waiting& one) { return !one.button; });
  if (auto found = find(button); found != waiting.end()) return void(++found->answers);
  waiting.push_back({&button, 1, button.disabled()});
  button.setDisabled(button.disabled());
}

void Acting::arrived(UIButton& button) {
  auto found = find(button);
  if (found == waiting.end() || --found->answers) return;
  bool disabled = found->disabled;
  waiting.erase(found);
  button.setDisabled(disabled);
}

bool Acting::keepsOff(const UIBase3D& component, bool disabled) {
  auto found = find(component);
  if (found == waiting.end()) return false;
  found->disabled = disabled;
  return true;
}
