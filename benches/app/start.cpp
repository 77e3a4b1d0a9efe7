#include <unistd.h>

#include <filesystem>

#include "Realm.h"
#include "base/Clock.h"
#include "engine/BasicEngine3D.h"
#include "gpu/GlGpu.h"
#include "loader/GameLoader.h"
#include "net/MobileConfig.h"
#include "platform/NRTUtils.h"
#include "platform/Window.h"
#include "support/bench.h"
#include "ui/App.h"
#include "ui/View.h"

namespace {

bool loginShown() {
  return !Mloading::showing && !Engine3D::io.loading() && View::shown("test/denglu.xml", *App::main);
}

const Mark start("from the start to the login, with all files on the device", "ms", 1000, [] {
  std::string app = std::filesystem::absolute("build/app"),
              storage = std::filesystem::temp_directory_path() / "start";
  NRTUtils::setFolders(app + "/", storage + "/", "1");
  auto realm = make<Realm>();
  realm->files = app + "/";
  if (!realm->start()) return 1e9;
  MobileConfig::set("server", realm->url());
  double milliseconds = timeOf([] {
    auto window = make<Window>("", 1280, 720, true);
    auto engine = make<BasicEngine3D>(make<GlGpu>(window));
    App::init(*engine->newui2);
    App::attach(*window);
    auto loader = make<GameLoader>(*engine, Value::object());
    loader->start();
    for (int64_t begun = Clock::now(); !loginShown() && Clock::now() - begun < 20000; usleep(1000)) {
      Loop::step();
      engine->update();
    }
  });
  std::filesystem::remove_all(storage);
  return milliseconds;
});

}  // namespace
