#include "game/GMControl.h"

#include <algorithm>

#include "base/Config.h"
#include "base/Text.h"
#include "data/DateUtil.h"
#include "data/Definitions.h"
#include "data/ServerClock.h"
#include "engine/Engine3D.h"
#include "game/ErrAlert.h"
#include "ui/App.h"
#include "ui/Stats.h"

namespace {

using Words = GMControl::Words;

std::string first(const Words& words) { return words.empty() ? "" : words[0]; }

void show() {
  ErrAlert::Alert("客户端:1 服务器:" + DateUtil::getTimeFormat2(ServerClock::now()));
  ErrAlert::Alert("客户端Res:" + Definitions::v());
}

void showfight(const Words& words) {
  const Value& value = Definitions::getJson("fight_sundry")[first(words)];
  ErrAlert::Alert(value.none() ? "表不对" : value.s());
}

void showStats() {
  static const Ref<Stats> stats = make<Stats>();
  App::addChild(stats);
}

void tint(const Words& words) {
  Engine3D::COLOR_UI = true;
  Engine3D::COLOR_UI_MATRIX = Quat::getColorMatrixFilter(0, 127, toNumber(first(words)), 1);
}

// Bounded, so that a slip of the thumb does not stop the game.
void setfps(const Words& words) { Config::GAME_FPS = std::clamp(int(toNumber(first(words))), 5, 120); }
void addmem(const Words& words) {
  static std::vector<std::vector<char>> blocks;
  blocks.emplace_back(size_t(std::clamp(toNumber(first(words)), 0.0, 512.0)) << 20, 1);
}

}  // namespace

GMControl::GMControl() {
  add("show", on<show>());
  add("showfight", on<showfight>());
  add("fps", on<showStats>());
  add("fps2", on<showStats>());
  add("color", on<tint>());
  add("gray", on([] { Engine3D::GRAY = true; }));
  add("setfps", on<setfps>());
  add("addmem", on<addmem>());
  add("login", on([] { SendEvent(EventControl::restGame); }));
  onReply(500015, on([](SimpleMsg& m) {
            int sum = 0, lines = m.readCount(8);
            for (int left = lines; left > 0; --left) {
              m.readInt();
              sum += m.readInt();
            }
            if (lines > 0) ErrAlert::Alert("服务器人数 " + std::to_string(sum));
          }));
}

bool GMControl::Cheek(std::string line, bool clientPass) {
  if (size_t at = line.find('@'); at != line.npos) line.erase(at, 1);
  Words words;
  for (std::string_view rest = line; !rest.empty();) {
    size_t end = std::min(rest.find_first_of(" \t"), rest.size());
    words.emplace_back(rest.substr(0, end));
    rest.remove_prefix(std::min(rest.find_first_not_of(" \t", end), rest.size()));
  }
  std::string name = first(words);
  auto command = commands_.find(name);
  if (command != commands_.end()) {
    words.erase(words.begin());
    if (clientPass) command->second(words);
    return true;
  }
  if (!clientPass && !line.empty()) name == "shownum" ? send(100015) : send(199999, line);
  return false;
}
