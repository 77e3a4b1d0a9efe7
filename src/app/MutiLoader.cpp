#include "app/MutiLoader.h"

#include "base/Log.h"
#include "data/Definitions.h"
#include "data/ErrorUtil.h"
#include "data/FilterText.h"
#include "engine/effect/EffectUtil.h"
#include "format/ReadObj.h"
#include "net/ServerConfig.h"
#include "update/VerLoader.h"

namespace {
constexpr int tries = 6;

std::string effectFolder() { return ServerConfig::res + "assets/" + ServerConfig::effect + "/"; }

void readEffects(ByteView bytes) {
  if (Value pack = ReadObj::readOBJ(bytes); !pack.none()) EffectUtil::setObj(pack, effectFolder());
}
void readWords(ByteView bytes) { FilterText::getInstance().init(bytes); }
void readTables(ByteView bytes) { Definitions::onResCompleteHandlerOBJ(bytes); }
}  // namespace

MutiLoader::MutiLoader(Handler<int> progress, Handler<> complete)
    : files_{{"resource/locale/zh_CN/error1000000004.dat", &ErrorUtil::init},
             {"config/chat.conf", &readWords},
             {"config/res.dat", &readTables},
             {ServerConfig::effect + "/effect_win.dat", &readEffects}},
      progress_(std::move(progress)),
      complete_(std::move(complete)) {
  next();
}

void MutiLoader::next() {
  received(0, 1);
  if (index_ == files_.size()) return complete_();
  VerLoader::load(ServerConfig::res + "assets/" + files_[index_].name, on<&MutiLoader::loaded>(this),
                  on<&MutiLoader::received>(this), tries);
}

void MutiLoader::loaded(Result<Bytes>& bytes) {
  const File& file = files_[index_];
  if (bytes)
    file.reader(*bytes);
  else
    Log::warn("the game starts without", file.name, bytes.error());
  ++index_;
  next();
}

void MutiLoader::received(int64_t loaded, int64_t total) {
  double part = total > 0 ? double(loaded) / total : 0;
  progress_(int(100 * (index_ + part) / files_.size()));
}
