#include "world/fight/Hurteff.h"

#include <algorithm>

#include "world/actor/ThingSprite.h"

namespace {
constexpr double rise = 50, riseTime = 300;  // units, milliseconds
constexpr double wait = 100, leave = 20, leaveTime = 1000;
constexpr double popTime = 130, popSize = 1.6;  // it lands on the eye
constexpr double beside = 8, apart = 26;        // the name; numbers that come together
constexpr double highest = 100;                 // the heads of giants are out of sight
constexpr uint32_t white = 0xFFFFFF, red = 0xFF0000, yellow = 0xFFFF00, orange = 0xFF8010, green = 0x00FF00;
constexpr uint32_t taken = 0xFF70D0;  // by the own character

bool overlap(const Rect& a, const Rect& b) {
  return a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height;
}
}  // namespace

void Hurteff::play(Animal& animal, int value, int kind, const Thing* by) {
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

  bool left = by && by->x() != animal.x() ? by->x() > animal.x() : animal.isOwn();
  auto number = make<Hurteff>(text, color, animal, left);
  constexpr double lower = 20, heavy = 1.3, slowly = 2;
  if (kind == low) number->lower_ = lower;
  if (kind == critical || kind == treasure) number->weight_ = heavy;
  if (kind == treasure) number->time_ = slowly;
  number->follow();

  // Those that are there already make room.
  Text& layer = *ThingSprite::current->textLayer2;
  std::vector<Rect> taken{number->rest()};
  for (size_t i = layer.children().size(); i-- > 0;) {
    auto* other = dynamic_cast<Hurteff*>(layer.children()[i].get());
    if (!other) continue;
    while (std::ranges::any_of(taken, [&](const Rect& place) { return overlap(place, other->rest()); }))
      other->lifted_ += apart;
    taken.push_back(other->rest());
  }
  layer.addText(number);
}

Hurteff::Hurteff(const std::string& text, uint32_t color, Animal& over, bool left)
    : TextLine(text), over_(&over), left_(left) {
  setColor(color);
}

// Names stay readable: numbers stand beside them, away from whoever struck.
void Hurteff::follow() {
  const Animal* animal = over_.get();
  if (!animal || !animal->inView()) return;
  double aside = animal->sprite->halfWidth() + beside;
  place_ = {animal->x() + (left_ ? -aside : aside),
            animal->y() - std::min(animal->headHeight(), highest) + lower_};
}

Rect Hurteff::rest() {
  double width = textWidth() * weight_;
  return {place_.x - (left_ ? width : 0), place_.y - lifted_, width, apart * weight_};
}

void Hurteff::update(double time) {
  if (start_ == 0) start_ = time;
  follow();
  double passed = (time - start_) / time_;
  double up = std::min(passed / riseTime, 1.0), pop = 1 - std::min((time - start_) / popTime, 1.0),
         away = std::clamp((passed - riseTime - wait) / leaveTime, 0.0, 1.0);
  double size = weight_ * (1 + (popSize - 1) * pop * pop);
  shown_ += (lifted_ - shown_) * 0.3;
  setScale(size, size);
  setPosition(place_.x - (left_ ? textWidth() * size : 0),
              place_.y - rise * up * (2 - up) - leave * away - shown_ - textHeight() * (size - 1) / 2);
  a = float(1 - away);
  if (away == 1) parent()->removeChild(this);
}
