#include "widgets/Flourish.h"

#include <algorithm>

#include "base/Clock.h"
#include "engine/effect/EffectUtil.h"
#include "ui/stage/App.h"

namespace {

constexpr const char* effects[] = {"flourish-won", "flourish-failed", "flourish-risen", "flourish-lit",
                                   "flourish-glow"};

// Nothing else updates what lies in the interface.
class Light : public GameObject3D {
 public:
  Light(Flourish::Kind kind, const Counted* kept) : kind(kind), isKept_(kept), kept_(kept) {
    App::timer.doFrameLoop(1, on<&Light::step>(this));
    step();
  }

  const Flourish::Kind kind;

  void end() {
    App::timer.clearTimer(on<&Light::step>(this));
    removeFromLayer();
  }

 private:
  void step() {
    if (isKept_ && !kept_) return end();
    if (!effect_ || (isKept_ && !effect_->parent())) {
      effect_ = EffectUtil::getEffect(effects[kind]);
      if (!effect_) return end();
      addChild(effect_);
    }
    if (scene()) effect_->update(double(Clock::now()));
    if (!effect_->parent() && !isKept_) end();
  }

  const bool isKept_;
  const Weak<const Counted> kept_;
  Ref<Effect> effect_;
};

void add(UIBase3D& over, Flourish::Kind kind, const Counted* kept) {
  constexpr double drawnFor = 100;  // a control of that size
  auto light = make<Light>(kind, kept);
  double width = over.width(), height = over.height();
  light->setPosition(width / 2, height / 2);
  double scale = std::min(width, height) / drawnFor;
  light->setScale(kind == Flourish::glow ? width / drawnFor : scale,
                  kind == Flourish::glow ? height / drawnFor : scale, scale);
  over.addChild(light);
}

}  // namespace

void Flourish::play(UIBase3D& over, Kind kind) {
  for (const Ref<Node3D>& child : std::vector(over.children()))
    if (auto light = dynamic_cast<Light*>(child.get()); light && light->kind == kind) light->end();
  add(over, kind, nullptr);
}

Ref<Counted> Flourish::keep(UIBase3D& over, Kind kind) {
  auto kept = make<Counted>();
  add(over, kind, kept);
  return kept;
}
