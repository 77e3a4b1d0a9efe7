#include "world/fight/Hurteff.h"

#include <algorithm>

#include "data/AnKind.h"
#include "world/ThingSprite.h"

namespace {
constexpr double rise = 50, riseTime = 300;  // units, milliseconds
constexpr double wait = 100, leave = 20, leaveTime = 1000;
constexpr double beside = 8, apart = 22;  // the name; of numbers that come together
constexpr int together = 3;
constexpr uint32_t white = 0xFFFFFF, red = 0xFF0000, yellow = 0xFFFF00, orange = 0xFF8010, green = 0x00FF00;
constexpr uint32_t taken = 0xFF70D0;  // by the own character
}  // namespace

void Hurteff::play(const Animal& animal, int value, int kind) {
  enum { critical = 2, awe, low = 5, dodged, treasure = 8 };
  std::string text = kind == critical ? "暴击" : kind == awe ? "威慑" : "";
  uint32_t color = kind == critical || kind == low ? yellow
                   : kind == awe                   ? orange
                   : kind == treasure              ? white
                   : animal.isOwn()                ? taken
                                                   : red;
  if (kind == dodged)
    text = "闪避", color = white;
  else if (value < 0)
    text += "+" + std::to_string(-value), color = green;
  else if (value < 2 && animal.kind().player)
    text = "抵挡", color = white;
  else
    text += "-" + std::to_string(value);
  // Names stay readable: what others lose is on their right, what the own character loses on its left.
  static int count = 0;
  constexpr double lower = 20, slowly = 2;
  double aside = animal.sprite->halfWidth() + beside;
  Point place{animal.x() + (animal.isOwn() ? -aside : aside),
              animal.y() - animal.headHeight() + apart * (++count % together) + (kind == low ? lower : 0)};
  auto number = make<Hurteff>(text, color, place);
  number->left_ = animal.isOwn();
  if (kind == treasure) number->time_ = slowly;
  ThingSprite::current->textLayer2->addText(number);
}

Hurteff::Hurteff(const std::string& text, uint32_t color, Point place) : TextLine(text), place_(place) {
  setColor(color);
}

void Hurteff::update(double time) {
  if (start_ == 0) start_ = time;
  double passed = (time - start_) / time_;
  double up = std::min(passed / riseTime, 1.0),
         away = std::clamp((passed - riseTime - wait) / leaveTime, 0.0, 1.0);
  setPosition(place_.x - (left_ ? textWidth() : 0), place_.y - rise * up * (2 - up) - leave * away);
  a = float(1 - away);
  if (away == 1) parent()->removeChild(this);
}
