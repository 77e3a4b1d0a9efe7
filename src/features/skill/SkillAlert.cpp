#include <algorithm>
#include <deque>

#include "data/text/ErrorUtil.h"
#include "features/skill/NextLevel.h"
#include "game/Feature.h"
#include "hud/Overlays.h"
#include "hud/Turns.h"
#include "hud/Victory.h"
#include "item/Skills.h"
#include "layout/xinjinengUI.h"
#include "ui/stage/App.h"
#include "world/fight/SkillUtil.h"

namespace {

// Shows each skill that the character learns, and puts it into the first free slot: at a tap, or by itself.
class SkillAlert : public BaseControl {
 public:
  SkillAlert() {
    view_->clickHandler = on<&SkillAlert::accept>(this);
    pushMeagss(EventControl::skill_learned, on<&SkillAlert::addSkill>(this));
  }
  ~SkillAlert() override { first_->withdraw(); }

 private:
  void addSkill(int id) {
    constexpr int lastClass = 43;
    if (id / 10'000'000 > lastClass || SkillConst::plainOf(id) == SkillConst::GONGSHA)
      return;  // it is passive
    if (id == shown_ || std::ranges::count(queue_, id)) return;
    queue_.push_back(id);
    if (!shown_ && queue_.size() == 1) ask();
  }
  void ask() { Turns::take(Turns::skill, stays, on<&SkillAlert::next>(this)); }

  void next() {
    if (shown_ || queue_.empty()) return;
    shown_ = SkillUtil::haveSkillMax(queue_.front());
    queue_.pop_front();
    const SkillVO* skill = Skills::getSkillvo(shown_);
    if (!skill) return gone();
    if (isFirst())
      celebrate(*skill);
    else
      show(*skill);
  }

  void show(const SkillVO& skill) {
    view_->img_skill->setSkin("png.skill." + skill.cid + "_2");
    view_->skill_name->setText(skill.name);
    view_->lab_sm->setText(skill.desc);
    Overlays::show(view_, Overlays::strip, [](int) { return true; });
    App::timer.doOnce(stays, on<&SkillAlert::accept>(this));
  }

  static bool isFirst() {
    auto slots = Skills::shortItemIndexarr.begin();
    return std::none_of(slots + Skills::firstSlot, slots + Skills::lastSkillSlot + 1,
                        [](int id) { return id; });
  }
  void celebrate(const SkillVO& skill) {
    constexpr int longer = 6000, soon = 500;
    first_->tell({.title = skill.name,
                  .text = skill.desc,
                  .prizes = Value::list({Value::object({{"icon", "png.skill." + skill.cid + "_2"}})}),
                  .best = {ErrorUtil::get("skill.learnt"), on<&SkillAlert::accept>(this)},
                  .stillness = soon});
    Turns::take(Turns::skill, longer, {});
    App::timer.doOnce(longer, on<&SkillAlert::accept>(this));
  }

  void accept() {
    // One that broke through has its place already.
    bool there = std::ranges::any_of(Skills::wanted, [this](int id) {
      return id && SkillConst::plainOf(id) == SkillConst::plainOf(shown_);
    });
    if (!there) Skills::AddSkillHotkey(shown_);
    gone();
  }
  void gone() {
    App::timer.clearTimer(on<&SkillAlert::accept>(this));
    first_->withdraw();
    shown_ = 0;
    if (!queue_.empty()) return ask();
    Overlays::close(view_);
    Turns::end(Turns::skill);
  }

  static constexpr int stays = 3000;  // milliseconds

  const Ref<Victory> first_ = make<Victory>();
  const Ref<xinjinengUI> view_ = make<xinjinengUI>();
  std::deque<int> queue_;
  int shown_ = 0;
};
const Feature feature = Feature().data<SkillAlert>();

}  // namespace
