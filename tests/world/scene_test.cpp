#include "data/MapConst.h"
#include "data/Tables.h"
#include "engine/BasicEngine3D.h"
#include "format/ATFDecoder.h"
#include "game/GlobalVar.h"
#include "game/ScenceLoading.h"
#include "game/UserData.h"
#include "gpu/RecordingGpu.h"
#include "platform/Picture.h"
#include "ui/App.h"
#include "ui/PackMgr.h"
#include "world/MapControl.h"
#include "world/MapSprite.h"

#include "support/InGame.h"
#include "support/support.h"

namespace {

// An open grid.
Value grid(int columns, int rows) {
  ByteWriter out(true);
  for (int number : {0, columns, rows, columns * 60, rows * 40, 0}) out.i32(number);
  out.data.resize(size_t(64 + columns * rows));
  return out.data;
}

// A player on a screen of 1024 x 576 pixels, which are as many of the world.
struct Scene : InGame {
  Scene() {
    GlobalVar::engine = engine;
    App::init(*engine->newui2);
    App::resize(1024, 576);
    PackMgr::addBMD("png.comp.mouseAni", {2, 7, Bytes(2 * 7 * 4)});
    Definitions::addAll(Value::object({{"s10100.mmp", grid(500, 200)}, {"s10200.mmp", grid(10, 8)}}), "mmp");
    own.data->sceneId = 10100;
    own.data->hp = 1;
    own.currPoint = {100, 100};
    Engine3D::io.fetch = [this](const std::string& url, IO::Fetched done) {
      if (url.ends_with(".dat")) return;  // bodies stay on their way
      asked.push_back(url);
      Result<Bytes> file = url.ends_with(".atf") ? tile : encodePng({1, 1, Bytes(4)});
      done(file);
    };
    pushMeagss(EventControl::sceneenter, on([this](int scene) {
                 entered.push_back(scene);
                 SendEvent(EventControl::sceneready);
               }));
  }
  ~Scene() override {
    view = nullptr;
    EventControl::bus.dispose();
    App::dispose();
    Engine3D::io.fetch = nullptr;
    own.dispose();
    GlobalVar::dispose();
  }
  void frames(int count, int milliseconds = 17) {
    for (int i = 0; i < count; ++i) {
      Clock::advance(milliseconds);
      Loop::step();
    }
  }
  void start() {
    view = make<MapSprite>();
    frames(20);
    GlobalVar::sceneReady = true;
  }
  Point ground() const { return {engine->rootmap->x(), engine->rootmap->y()}; }

  const Bytes tile =
      ATFDecoder::write({ATFDecoder::Kind::dxt1, false, 4, 4, {Bytes(ATFDecoder::levelSize({}, 4, 4))}});
  UserData& own = UserData::getInstance();
  Ref<BasicEngine3D> engine = make<BasicEngine3D>(make<RecordingGpu>());
  std::vector<std::string> asked;
  std::vector<int> entered;
  Ref<MapSprite> view;
};

}  // namespace

TEST_F(Scene, onlyTheLastOfTwoQuickChangesIsLoaded) {
  view = make<MapSprite>();
  frames(1);
  EXPECT_TRUE(ScenceLoading::isPopup());
  view->sceneChange(10200);
  frames(6);
  EXPECT_EQ(entered, (std::vector{10200}));
  EXPECT_EQ(MapConst::width, 600);
  frames(20);
  EXPECT_FALSE(ScenceLoading::isPopup());
  // Once more into the same: there is nothing to load.
  asked.clear();
  view->sceneChange(10200);
  EXPECT_EQ(entered, (std::vector{10200, 10200}));
  EXPECT_FALSE(ScenceLoading::isPopup());
  EXPECT_TRUE(asked.empty());
}

TEST_F(Scene, anotherLineIsEnteredWhereTheSceneHasLines) {
  std::vector<int> lines;
  realm->on(100016, [&](Guest&, SimpleMsg& m) { lines.push_back(m.readInt()); });
  start();
  entered.clear();
  view->sceneChange(10100, 2);
  view->sceneChange(10100, 2);  // that is where one is by now
  EXPECT_TRUE(ScenceLoading::isPopup());
  view->sceneChange(10200, 3);
  EXPECT_TRUE(until([&] { return lines.size() == 2 && entered.size() == 2; }));
  EXPECT_EQ(lines, (std::vector{2, 1}));
  EXPECT_EQ(SceneLine::getInstance().lastEnterLine, 1);
}

TEST_F(Scene, aWalkFindsItsGroundThereAndLeavesItBehind) {
  start();
  auto here = make<MapPoint>(Point{600, 4000});
  view->mapMove->setThing(here);
  frames(10);
  asked.clear();
  int late = 0;
  size_t most = 0;
  for (; here->x() < 29000; here->setPlace({here->x() + 8, 4000})) {
    frames(1);
    most = std::max(most, engine->rootmap->objs.size());
    late += !view->maplayer2->complete();
  }
  EXPECT_EQ(late, 0);
  EXPECT_LE(most, 5 * 4);
  std::sort(asked.begin(), asked.end());
  EXPECT_EQ(std::unique(asked.begin(), asked.end()), asked.end());
  auto kept = std::count_if(asked.begin(), asked.end(), [](auto& url) { return Engine3D::io.pooled(url); });
  EXPECT_LT(kept, 100);
  EXPECT_GT(asked.size(), 500);
}

TEST_F(Scene, theCameraTurnsToThingsAndShakesTheGround) {
  start();
  auto at = [](double x, double y) { return make<MapPoint>(Point{x, y}); };
  view->mapMove->setThing(at(512, 288));
  frames(1);
  EXPECT_EQ(ground(), (Point{0, 0}));
  view->mapMove->setThing(at(712, 388), true);
  frames(1);
  EXPECT_EQ(ground(), (Point{-10, -5}));
  frames(9);
  EXPECT_EQ(ground(), (Point{-100, -50}));
  frames(10);
  EXPECT_EQ(ground(), (Point{-200, -100}));
  EXPECT_EQ(view->thingSprite->offset(), ground());

  std::string jumps;
  view->mapMove->MapDou();
  for (int i = 0; i < 30; ++i) {
    frames(1, 24);
    EXPECT_EQ(view->thingSprite->offset(), (Point{-200, -100}));
    jumps += ground().y == -60 ? '^' : '_';
  }
  EXPECT_EQ(jumps, "__^^__^^__^^__^^__^^__________");
}

TEST_F(Scene, aTapIsAWalk) {
  start();
  std::vector<Point> walks;
  int joystick = 0;
  pushMeagss(EventControl::playerstartmove,
             on([&](const std::vector<Point>& path) { walks.push_back(path.back()); }));
  pushMeagss(EventControl::MoblieMouseDown, on([&] { ++joystick; }));
  auto tap = [&](double x, double y) {
    App::mouse->begin(1, x, y);
    App::mouse->end(1, x, y);
  };
  tap(512, 288 - 40);  // the middle is where one stands
  tap(900, 100);       // too soon
  Clock::advance(300);
  tap(512 + 60, 288 - 40);
  EXPECT_EQ(walks, (std::vector<Point>{{100, 99}, {101, 99}}));
  Clock::advance(300);
  tap(20, 560);
  EXPECT_EQ(walks.size(), 2);
  EXPECT_EQ(joystick, 1);
}
