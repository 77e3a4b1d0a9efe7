#include "base/Clock.h"
#include "data/MoreUtil.h"
#include "data/text/ColorUtil.h"
#include "features/forge/ForgePage.h"
#include "tips/TooTipsUtil.h"
#include "ui/Tween.h"
#include "ui/stage/App.h"

namespace {
constexpr int breath = 700;  // milliseconds
constexpr double depth = 14, rest = 204;
}  // namespace

Value Forge::gains(const EquipVO& piece, int reglvl, int jianding) {
  constexpr size_t lines = 4;
  std::vector<int> now = MoreUtil::equipproperty(piece.cid, piece.reglvl(), piece.jianding()),
                   next = MoreUtil::equipproperty(piece.cid, reglvl, jianding);
  Value all = TooTipsUtil::gains(now, next), rows = Value::list();
  for (size_t i = 0; i < std::min(lines, all.size()); ++i) rows.push(all[i]);
  return rows;
}

void ForgeStage::show(const EquipVO* piece) {
  hint->setVisible(!piece);
  thing->setVisible(piece);
  title->setText(piece ? piece->name : "");
  kind->setText(piece ? "战力 " + std::to_string(ItemDataManager::power(*piece)) : "");
  plus->setText(piece && piece->reglvl() ? "+" + std::to_string(piece->reglvl()) : "");
  Value row = Value::list();
  for (int i = 0; piece && i < piece->regmaxnum; ++i)
    row.push(Value::object(
        {{"star", Value::object({{"skin", i < piece->reglvl() ? "png.comp.star" : "png.comp.star-empty"},
                                 {"alpha", i < piece->reglvl() + piece->regnum ? 1 : 0.35}})}}));
  stars->setArray(row);
  if (!piece) return;
  title->setColor(ColorUtil::quality(piece->color));
  for (const std::string& picture : {piece->icon, Definitions::getItem(piece->cid).jid}) {
    std::string skin = "png.comp." + picture;
    thing->setSkin(PackMgr::getSkin(skin) ? skin : "");
    if (!thing->skin().empty()) break;
  }
}

void ForgeStage::breathe() {
  constexpr double dark = .62, quick = .15;
  waits_ = true;
  since_ = Clock::now();
  told_ = {};
  Tween::to(shade.get(), quick, {.alpha = dark});
  Tween::to(thing.get(), quick, {.y = rest + depth});
  glow_ = Flourish::keep(*thing);
}

void ForgeStage::then(Handler<> told) {
  told_ = std::move(told);
  int64_t left = since_ + breath - Clock::now();
  App::timer.doOnce(int(std::max<int64_t>(left, 1)), on<&ForgeStage::tell>(this));
}
void ForgeStage::tell() {
  Handler<> told = std::exchange(told_, {});
  end();
  told();
}

void ForgeStage::end() {
  constexpr double quick = .15;
  App::timer.clearTimer(on<&ForgeStage::tell>(this));
  if (!std::exchange(waits_, false)) return;
  glow_ = nullptr;
  Tween::to(shade.get(), quick, {.alpha = 0});
  Tween::to(thing.get(), quick, {.y = rest});
}

void ForgeStage::flash(Flourish::Kind kind, const std::string& old) {
  constexpr double landing = .15, large = 1.6, leaving = .8, left = 250, top = 130;
  Flourish::play(*thing, kind);
  if (old.empty() && plus->text().empty()) return;
  if (kind == Flourish::failed) return;
  plus->setScale(large);
  plus->setPosition(left - plus->width() * (large - 1) / 2, top - plus->height() * (large - 1) / 2);
  Tween::to(plus.get(), landing, {.x = left, .y = top, .scale = 1});
  before->setText(old);
  before->setAlpha(.6);
  before->setY(top - 10);
  Tween::to(before.get(), leaving, {.y = top - 60, .alpha = 0});
}
