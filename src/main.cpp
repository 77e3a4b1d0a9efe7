#include <cstdio>
#include <filesystem>
#include <string>
#include <string_view>

#include "base/Config.h"
#include "engine/BasicEngine3D.h"
#include "gpu/GlGpu.h"
#include "platform/NRTUtils.h"
#include "platform/Picture.h"
#include "platform/Worker.h"
#include "ui/App.h"
#include "ui/Gallery.h"
#include "ui/PackMgr.h"
#include "ui/UILabel.h"

// The program: a window, the engine in it, and the loop until somebody closes it.
//   chilan                   plays
//   chilan --shot FILE.png   writes the first picture and ends; needs no display
//   chilan --gallery FOLDER  writes a picture of every window

namespace {

constexpr const char* layoutPack = "pw1000000004/ui_xml.dat";

bool over = false;
void quit() { over = true; }

void showVersion() {
  auto version = make<UILabel>(NRTUtils::version());
  version->setSize(48);
  version->setColor(0xFFE9B0);
  version->setX((StageObj::stageWidth() - version->textWidth()) / 2);
  version->setY((StageObj::stageHeight() - version->textHeight()) / 2);
  App::main->removeAllChild();
  App::main->addChild(version);
}

// The pictures and layouts that come with the app.
void loadPacks() {
  auto shipped = [](const char* path) {
    return NRTUtils::readByte(NRTUtils::appDirResolvePath(path)).value_or(Bytes());
  };
  PackMgr::addPack(shipped("pw1000000004/ui_android.dat"));
  PackMgr::addPack(shipped("assets/icon/tool/ui_android.dat"), "_tool");
  View::addPack(shipped(layoutPack));
}

// Who works on a layout sees it change in the open windows.
void followLayouts() {
  static std::filesystem::file_time_type known;
  std::error_code none;
  auto written = std::filesystem::last_write_time(NRTUtils::appDirResolvePath(layoutPack), none);
  if (written == known) return;
  if (known != std::filesystem::file_time_type()) {
    loadPacks();
    View::update(*App::main);
  }
  known = written;
}

int shoot(BasicEngine3D& engine, const std::string& file) {
  for (int i = 0; i < 3; ++i) Loop::step();
  int width = engine.instance->width(), height = engine.instance->height();
  Bitmap picture{width, height, engine.instance->gpu->read({0, 0, width, height})};
  for (size_t i = 3; i < picture.rgba.size(); i += 4) picture.rgba[i] = 255;
  if (NRTUtils::writeByte(file, encodePng(picture))) return 0;
  std::fprintf(stderr, "cannot write %s\n", file.c_str());
  return 1;
}

}  // namespace

int main(int count, char** arguments) {
  std::string_view task = count == 3 ? arguments[1] : "";
  if (count != 1 && task != "--shot" && task != "--gallery") {
    std::fputs("chilan [--shot FILE.png | --gallery FOLDER]\n", stderr);
    return 2;
  }
  NRTUtils::useDeviceFolders(CHILAN_VERSION);

  auto window = make<Window>("赤岚", 1280, 720, count == 3);
  if (!window->good()) {
    std::fprintf(stderr, "No window: %s\n", window->error().c_str());
    return 1;
  }
  auto engine = make<BasicEngine3D>(make<GlGpu>(window));
  App::init(*engine->newui2);
  if (task != "--gallery")
    App::stage.pushMeagss(App::RESIZE, on<showVersion>());  // attaching sends the first one
  App::attach(*window);
  window->quit = on<quit>();
  Loop::add(Loop::Phase::draw, on(engine.get(), [&] { engine->update(); }));

  int status = 0;
  if (task == "--shot") {
    status = shoot(*engine, arguments[2]);
  } else if (task == "--gallery") {
    loadPacks();
    status = Gallery::shoot(arguments[2]) ? 1 : 0;
  } else {
    App::timer.doLoop(500, on<followLayouts>());
    while (!over) {
      Loop::step();
      window->pace(Config::GAME_FPS);
    }
  }
  App::dispose();
  engine->dispose();
  Worker::wait();  // what is being written gets its end
  return status;
}
