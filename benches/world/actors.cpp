#include "base/Clock.h"
#include "base/Loop.h"
#include "data/AnConst.h"
#include "engine/BasicEngine3D.h"
#include "format/ATFDecoder.h"
#include "format/ReadObj.h"
#include "game/GlobalVar.h"
#include "game/UserData.h"
#include "gpu/RecordingGpu.h"
#include "support/bench.h"
#include "ui/App.h"
#include "ui/PackMgr.h"
#include "world/MapData.h"
#include "world/ThingSprite.h"

// A hundred players around the own character, armed, winged and hurt, who run to and fro.

namespace {

constexpr int actors = 100, columns = 200, rows = 200;

Bytes body() {
  Value frames = Value::list();
  for (int i = 0; i < 40; ++i)
    frames.push(Value::object(
        {{"x", i % 8 * 60}, {"y", i / 8 * 100}, {"w", 60}, {"h", 100}, {"n", std::to_string(i / 8)}}));
  Bytes texture = ATFDecoder::write({ATFDecoder::Kind::dxt5,
                                     false,
                                     512,
                                     512,
                                     {Bytes(ATFDecoder::levelSize({ATFDecoder::Kind::dxt5}, 512, 512))}});
  return ReadObj::writeOBJ(
      Value::object({{"info", Value::object({{"w", 60}, {"h", 100}, {"tex", texture}})}, {"ts", frames}}));
}

struct Crowd {
  Crowd() {
    static const Bytes file = body();
    GlobalVar::engine = engine;
    App::init(*engine->newui2);
    App::resize(1024, 576);
    for (const char* skin : {"xiaokuang", "xiaohong", "xiaohuang"})
      PackMgr::addBMD(std::string("png.comp.") + skin, {2, 2, Bytes(2 * 2 * 4)});
    Engine3D::io.fetch = [](const std::string&, IO::Fetched done) {
      Result<Bytes> found = file;
      done(found);
    };
    ByteWriter grid(true);
    for (int number : {0, columns, rows, columns * 60, rows * 40, 0}) grid.i32(number);
    grid.data.resize(64 + columns * rows);
    MapData::getInstance().setPathDataBa(grid.data);
    UserData::getInstance().currPoint = {100, 100};
    scene = make<ThingSprite>();
    scene->setOffset({512 - 6030, 288 - 4020});
    for (int i = 0; i < actors; ++i) {
      auto data = make<UsData>();
      data->id = {uint32_t(i + 1)};
      data->kind = AnKind::USER;
      data->setNickname("路人" + std::to_string(i));
      data->hp = 50, data->maxhp = 100;
      data->NeiGong = 5, data->maxNeiGongMP = 10;
      data->spd = 250;
      data->equips = {{1, 1000 + i % 3}, {2, 2000 + i % 12}, {14, 3000 + i % 2}};
      data->px = 94 + i % 13, data->py = 95 + i / 13;
      scene->add(data);
    }
    for (int i = 0; i < 60; ++i) frame();
  }
  ~Crowd() {
    scene = nullptr;
    App::dispose();
    GlobalVar::engine = nullptr;
  }
  void frame() {
    if (++step % 60 == 0)
      for (int i = 0; i < actors; ++i) {
        int x = 94 + i % 13, y = 95 + i / 13, to = step / 60 % 2;
        scene->thingMove({uint32_t(i + 1)}, {{double(x + to), double(y)}, {double(x + 1 - to), double(y)}},
                         250);
      }
    Clock::advance(17);
    Loop::step();
    engine->update();
  }

  Ref<RecordingGpu> gpu = make<RecordingGpu>();
  Ref<BasicEngine3D> engine = make<BasicEngine3D>(gpu);
  Ref<ThingSprite> scene;
  int step = 0;
};

const Mark time("a hundred players who run: a frame", "ms", 0.5, [] {
  Crowd crowd;
  return medianOf(200, [&] { crowd.frame(); });
});
const Mark calls("their draw calls", "", 120, [] {
  Crowd crowd;
  crowd.gpu->clearRecord();
  crowd.frame();
  return double(crowd.gpu->draws.size());
});

}  // namespace
