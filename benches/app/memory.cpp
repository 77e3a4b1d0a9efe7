#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "Realm.h"
#include "base/Clock.h"
#include "base/Loop.h"
#include "data/record/UsData.h"
#include "data/table/AnKind.h"
#include "data/table/EqConst.h"
#include "engine/BasicEngine3D.h"
#include "game/UserData.h"
#include "gpu/GlGpu.h"
#include "loader/GameLoader.h"
#include "loader/Mloading.h"
#include "net/MobileConfig.h"
#include "platform/Memory.h"
#include "platform/NRTUtils.h"
#include "platform/Window.h"
#include "support/bench.h"
#include "ui/View.h"
#include "ui/stage/App.h"
#include "world/actor/ThingSprite.h"
#include "world/actor/ThingUtil.h"
#include "world/map/SceneState.h"

// What a phone has to keep for the fullest town: the game runs in a process of its own, as it is shipped, on
// a driver that draws nothing; the pictures that it holds count, too.

namespace {

constexpr int players = 200, beasts = 100;
constexpr const char* name = "the town with 200 players and 100 beasts: memory beyond an empty window";

double residentMegabytes() {
  std::ifstream status("/proc/self/statm");
  double pages = 0, resident = 0;
  status >> pages >> resident;
  return resident * double(sysconf(_SC_PAGESIZE)) / (1 << 20);
}

// They stand about the own character, each in clothes of his own, run to and fro, strike and are hit.
struct Crowd {
  Crowd() {
    Point own = UserData::getInstance().currPoint;
    for (int i = 0; i < players + beasts; ++i) {
      auto data = i < players ? Ref<AnData>(make<UsData>()) : make<AnData>();
      data->id = {uint32_t(i + 1), 77};
      data->kind = i < players ? AnKind::USER : AnKind::MONSTER;
      data->hp = 50, data->maxhp = 100, data->spd = 250;
      data->px = int(own.x) - 8 + i % 16, data->py = int(own.y) - 7 + i / 16 % 14;
      if (i < players) {
        auto& user = static_cast<UsData&>(*data);
        constexpr int weapons[] = {1, 2, 4, 6, 7, 9}, clothes[] = {1, 3, 7, 11};  // of each calling
        int faction = 1 + i % 3, gender = 1 + i / 3 % 2, look = i / 6;
        user.faction = faction, user.gender = gender;
        user.setNickname("路人" + std::to_string(i));
        user.equips[EqConst::WEAPON] = 102'101'000 + faction * 100 + weapons[look % 6];
        user.equips[EqConst::CLOTHING] = 102'201'000 + faction * 100 + clothes[look % 4] + gender - 1;
      } else {
        data->cid = std::to_string(500'500'002 + i % 6);
        data->faction = 1;  // they strike with their hands
      }
      ThingSprite::current->add(data);
      places.emplace_back(data->px, data->py);
    }
  }
  void act(int i) {
    Int64 id{uint32_t(i + 1), 77};
    Point cell = places[size_t(i)];
    int to = step / 60 % 2;
    if (i % 3)
      return ThingSprite::current->thingMove(id, {{cell.x + to, cell.y}, {cell.x + 1 - to, cell.y}}, 250);
    auto animal = static_cast<Animal*>(ThingUtil::getThingById(id));
    if (animal) animal->attack({.skillId = 411000001, .targetPoint = cell, .dir = 1 + i % 8});
  }
  void frame() {
    ++step;
    for (int i = step % 60; i < players + beasts; i += 60) act(i);
  }
  std::vector<Point> places;
  int step = 0;
};

// The game in a process of its own.
double play(const std::string& realm) {
  returnFreedMemory();
  std::string storage = std::filesystem::temp_directory_path() / ("memory" + std::to_string(getpid()));
  NRTUtils::setFolders(std::filesystem::absolute("build/app").string() + "/", storage + "/", "1");
  MobileConfig::set("server", realm);
  auto window = make<Window>("", 1280, 720, true);
  auto engine = make<BasicEngine3D>(make<GlGpu>(window));
  engine->update();
  double empty = residentMegabytes();
  App::init(*engine->newui2);
  App::attach(*window);
  auto loader = make<GameLoader>(*engine, Value::object({{"userid", "bench"}}));
  loader->start();
  auto frames = [&](int64_t milliseconds, const std::function<bool()>& so) {
    for (int64_t begun = Clock::now(); Clock::now() - begun < milliseconds; usleep(16'000)) {
      if (so()) return true;
      Loop::step();
      engine->update();
    }
    return false;
  };
  UIBase3D* enter = nullptr;
  bool good = frames(20'000, [&] {
    View* choice = View::shown("test/dialog_chr_left.xml", *App::main);
    enter = choice ? choice->getComp("clip_game") : nullptr;
    return enter && !enter->disabled();
  });
  if (!good) return -1;
  enter->clickHandler(PointerEvent());
  if (!frames(20'000, [] { return sceneReady() && !Mloading::showing && !Engine3D::io.loading(); }))
    return -1;
  Crowd crowd;
  constexpr int fight = 5'000;  // milliseconds; this driver loses some memory with every frame
  frames(fight, [&] {
    crowd.frame();
    return false;
  });
  std::filesystem::remove_all(storage);
  return residentMegabytes() - empty;
}

const Mark memory(name, "MB", 150, [] {
  const char *address = getenv("MEMORY_REALM"), *result = getenv("MEMORY_RESULT");
  if (address && result) {
    std::ofstream(result) << play(address) << std::flush;
    _exit(0);
  }
  auto realm = make<Realm>();
  realm->files = std::filesystem::absolute("build/app").string() + "/";
  if (!realm->start()) return -1.0;
  Value role = realm->newcomer;
  for (auto [field, value] :
       std::initializer_list<std::pair<const char*, int>>{{"id", 7}, {"gender", 1}, {"faction", 1}})
    role.set(field, value);
  role.set("name", "沧澜");
  Value roles = realm->account("bench")["roles"];
  roles.push(role);
  std::string file = std::filesystem::temp_directory_path() / ("memory" + std::to_string(getpid()) + ".txt");
  setenv("MEMORY_REALM", realm->url().c_str(), 1);
  setenv("MEMORY_RESULT", file.c_str(), 1);
  setenv("GALLIUM_NOOP", "1", 1);
  pid_t child = fork();
  if (!child) {
    execl("/proc/self/exe", "bench", name, nullptr);
    _exit(1);
  }
  unsetenv("MEMORY_REALM"), unsetenv("MEMORY_RESULT"), unsetenv("GALLIUM_NOOP");
  while (waitpid(child, nullptr, WNOHANG) == 0) {
    Loop::step();
    usleep(1000);
  }
  realm->closeAll();
  double megabytes = -1;
  std::ifstream(file) >> megabytes;
  std::filesystem::remove(file);
  return megabytes;
});

}  // namespace
