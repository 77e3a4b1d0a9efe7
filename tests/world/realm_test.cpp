#include "data/AnKind.h"
#include "data/Tables.h"
#include "format/Json.h"
#include "net/ConnectionManager.h"
#include "net/WorldMsg.h"

#include "support/InGame.h"
#include "support/support.h"

namespace {

// What the realm's scenes tell a player who only listens.
struct RealmScenes : InGame {
  RealmScenes() {
    Definitions::addAll(*readJson(R"({"10100": {"name": "a town", "exits": [], "monster": {}},
                                      "20600": {"loopTo": 77, "monster": {}}})"),
                        "scene");
    Definitions::addAll(*readJson(R"({"500500001": {"lvl": 1}})"), "robot");
    constexpr int others[] = {500104, 504001, 800907, 800001, 800002, 800005,
                              800006, 800121, 800307, 800309, 801706};
    for (int id : others) gate().listen(id, on([] {}));
    gate().listen(800003, on([this](SimpleMsg& m) {
                    if (MonsterMoveMsg beast(m); beast.anData) beasts.push_back(beast.anData);
                  }));
    gate().listen(500102, on([this](SimpleMsg& m) {
                    scene = SceneChangeMsg(m).sceneId;
                    gate().Send(SimpleCmd(100009));
                  }));
  }
  static MainConnection& gate() { return ConnectionManager::gate(); }
  void kill(const AnData& beast) {
    SimpleCmd hit(100104);
    hit.write(411000001).write(0);
    for (int i = 0; i < 6; ++i) hit.writeShort(0);
    for (int i = 0; i < 40; ++i) gate().Send(SimpleCmd(hit).write(1).write(1).write(beast.id));
  }
  std::vector<Ref<AnData>> beasts;
  int scene = 0;
};

}  // namespace

TEST_F(RealmScenes, aSceneOfOnesOwnComesInWavesAndLeadsBack) {
  realm->addRules(*readJson(R"({"104001": {"enter": {"scene": 20600, "x": 10, "y": 10, "seconds": 600,
      "waves": [[{"beast": 500500001, "count": 2, "x": 12, "y": 10}], [{"beast": 500500001, "x": 12, "y": 12}]],
      "won": {"push": [[804001, 7]]}}}})"));
  int won = 0;
  gate().listen(804001, on([&](SimpleMsg& m) { won = m.readInt(); }));
  gate().Send(SimpleCmd(100009));
  gate().Send(SimpleCmd(104001));
  EXPECT_TRUE(until([&] { return beasts.size() == 2; }, 5));
  EXPECT_EQ(scene, 20600);
  for (auto& beast : std::vector(beasts)) kill(*beast);
  EXPECT_TRUE(until([&] { return beasts.size() == 3; }, 5));
  EXPECT_EQ(won, 0);
  kill(*beasts.back());
  EXPECT_TRUE(until([&] { return won == 7; }, 5));
  EXPECT_EQ(scene, 20600);
  EXPECT_TRUE(until([&] { return scene == 10100; }, 10));
}
