#include "ui/Gallery.h"

#include <cmath>
#include <map>

#include "base/Log.h"
#include "engine/Engine3D.h"
#include "engine/Instance3D.h"
#include "platform/NRTUtils.h"
#include "platform/Picture.h"
#include "ui/App.h"

namespace {
std::map<std::string, std::function<void()>>& windows() {
  static std::map<std::string, std::function<void()>> all;
  return all;
}

struct Kind {
  const char* name;
  int width, height, corner;
};
constexpr Kind screens[] = {{"phone", 1280, 720, 0}, {"long", 1600, 720, 60}, {"tablet", 1024, 768, 0}};

// Some phones show nothing in the corners.
void cutCorners(Bitmap& screen, int radius) {
  for (int y = 0; y < radius; ++y)
    for (int x = 0; x < radius; ++x) {
      if (std::hypot(radius - x, radius - y) <= radius) continue;
      for (int row : {y, screen.height - 1 - y})
        for (int column : {x, screen.width - 1 - x}) {
          uint8_t* pixel = &screen.rgba[4 * (size_t(row) * screen.width + column)];
          pixel[0] = pixel[1] = pixel[2] = 0;
        }
    }
}
}  // namespace

Gallery::Window::Window(std::string name, std::function<void()> show) {
  if (windows().try_emplace(name, std::move(show)).second) return;
  Log::error("two windows of the gallery are named", name);
  std::abort();
}

bool Gallery::open(const std::string& name) {
  auto window = windows().find(name);
  if (window == windows().end()) return false;
  window->second();
  return true;
}

bool Gallery::photograph(const std::string& file, int roundCorners) {
  int width = StageObj::screenResolutionX, height = StageObj::screenResolutionY;
  Bitmap picture{width, height, Instance3D::current->gpu->read({0, 0, width, height})};
  for (size_t i = 3; i < picture.rgba.size(); i += 4) picture.rgba[i] = 255;
  cutCorners(picture, roundCorners);
  if (NRTUtils::writeByte(file, encodePng(picture))) return true;
  Log::error("cannot write", file);
  return false;
}

int Gallery::shoot(const std::string& folder) {
  int failed = 0;
  // The windows lie over something, as in the game.
  if (auto file = NRTUtils::readByte(NRTUtils::appDirResolvePath("assets/loadbg3.jpg")))
    if (Result<Bitmap> picture = decodePicture(*file)) PackMgr::addBMD("backdrop", std::move(*picture));
  auto backdrop = make<UIImage>("backdrop");
  for (const auto& [name, show] : windows())
    for (const Kind& screen : screens) {
      App::resize(screen.width, screen.height);
      double size = std::max(StageObj::stageWidth() / 1440, StageObj::stageHeight() / 810);
      backdrop->setSize(1440 * size, 810 * size);
      App::main->removeAllChild();  // also what covered the whole screen
      App::addChild(backdrop);
      App::addChild(App::dialog);
      App::addChild(App::tip);
      show();
      for (int still = 0; still < 30; ++still) {  // pictures arrive, tweens end
        Loop::step();
        if (Engine3D::io.loading()) still = 0;
      }
      if (!photograph(folder + "/" + name + "-" + screen.name + ".png", screen.corner)) ++failed;
      App::dialog->closeAll();
    }
  return failed;
}
