#include <filesystem>

#include "data/Definitions.h"
#include "data/EqConst.h"
#include "data/ErrorUtil.h"
#include "engine/BasicEngine3D.h"
#include "engine/Engine3D.h"
#include "game/GlobalVar.h"
#include "game/UIopenManager.h"
#include "game/UserData.h"
#include "gpu/RecordingGpu.h"
#include "item/ItemDataManager.h"
#include "platform/NRTUtils.h"
#include "support/bench.h"
#include "ui/App.h"
#include "ui/PackMgr.h"
#include "update/VerLoader.h"

// The bag on the first tap, with things in all its cells and on the body.

namespace {

Bytes shipped(const std::string& file) {
  return NRTUtils::readByte("build/app/" + VerLoader::pathOf(file)).value_or(Bytes());
}

struct FullBag {
  FullBag() {
    static const bool loaded = [] {
      NRTUtils::setFolders(std::filesystem::absolute("build/app").string() + "/", "/tmp/", "1");
      PackMgr::addPack(shipped("assets/ui_android.dat"));
      PackMgr::addPack(shipped("assets/icon/tool/ui_android.dat"), "_tool");
      View::addPack(shipped("assets/ui_xml.dat"));
      Definitions::onResCompleteHandlerOBJ(shipped("assets/config/res.dat"));
      ErrorUtil::init(shipped("assets/resource/locale/zh_CN/error1000000004.dat"));
      return true;
    }();
    (void)loaded;
    Engine3D::io.fetch = [](const std::string& url, IO::Fetched done) {
      Result<Bytes> file = shipped(url);
      done(file);
    };
    App::init(*engine->newui2);
    App::resize(1440, 810);
    std::vector<std::string> things;
    for (auto [cid, row] : Definitions::getJson("item").items())
      if (!row["part"].i()) things.emplace_back(cid);
    auto place = [](int where, int index, const std::string& cid) {
      Ref<PropsVO> item = where == SequenceUtil::sBody ? make<EquipVO>(cid) : make<PropsVO>(cid);
      item->id = where + index;
      item->counts = where == SequenceUtil::sBody ? 1 : index + 1;
      return item;
    };
    ItemDataManager::Items bag, body;
    for (int i = 1; i <= cells; ++i)
      bag.push_back(place(SequenceUtil::sBag, i, things[size_t(i) % things.size()]));
    for (int part = 1; part <= 31; ++part) {
      bool figure = part == EqConst::WING || part == EqConst::SHIZ || part == EqConst::HUANWU;
      body.push_back(figure ? nullptr
                            : place(SequenceUtil::sBody, part, part == 2 ? "102201101" : "102101101"));
    }
    ItemDataManager::setList(SequenceUtil::sBag, bag, cells);
    ItemDataManager::setList(SequenceUtil::sBody, body, 0);
  }
  ~FullBag() {
    GlobalVar::dispose();
    UserData::getInstance().dispose();
    App::dispose();
    Counted::sweep();
  }
  void frame() {
    Loop::step();
    engine->update();
  }
  void open() {
    UIopenManager::Open({"beibao"});
    frame();
  }

  static constexpr int cells = 42;
  Ref<RecordingGpu> gpu = make<RecordingGpu>();
  Ref<BasicEngine3D> engine = make<BasicEngine3D>(gpu);
};

const Mark time("the full bag, from the tap to its first frame", "ms", 16, [] {
  std::vector<double> times;
  for (int i = 0; i < 15; ++i) {
    FullBag bag;
    bag.frame();
    times.push_back(timeOf([&] { bag.open(); }));
  }
  std::ranges::sort(times);
  return times[times.size() / 2];
});
const Mark calls("its draw calls", "", 20, [] {
  FullBag bag;
  bag.open();
  for (int i = 0; i < 30; ++i) bag.frame();  // its pictures have come
  bag.gpu->clearRecord();
  bag.frame();
  return double(bag.gpu->draws.size());
});

}  // namespace
