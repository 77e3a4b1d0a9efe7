#include "game/GameClip2D.h"

#include <algorithm>
#include <map>
#include <vector>

#include "engine/Engine3D.h"
#include "engine/sprite/AnimTexReLoader.h"
#include "game/UrlManager.h"
#include "ui/App.h"

namespace {
struct Frame {
  Rect part;             // of the texture, in fractions
  double width, height;  // in units of the interface
  Point offset;          // of the frame's middle, in fractions of the picture
};
// Of all files that were loaded. Their textures are the engine's, which keeps those that are drawn.
std::map<std::string, std::vector<Frame>, std::less<>> animations;

std::vector<Frame> framesOf(const Value& animation) {
  const Value& info = animation["info"];
  double width = info["tw"].d(), height = info["th"].d();
  double density = std::max(info["density"].d(), 1.);  // pixels in a unit
  std::vector<Frame> frames;
  if (width <= 0 || height <= 0) return frames;
  for (const Value& frame : animation["ts"]) {
    double w = frame["w"].d(), h = frame["h"].d();
    if (w <= 0 || h <= 0) continue;
    Rect part{frame["x"].d() / width, frame["y"].d() / height, w / width, h / height};
    Point offset{(info["w"].d() / 2 - frame["fx"].d()) / w, (info["h"].d() / 2 - frame["fy"].d()) / h};
    frames.push_back({part, w / density, h / density, offset});
  }
  return frames;
}
}  // namespace

void GameClip2D::setSourcedata(std::string_view category, std::string_view name) {
  std::string url = UrlManager::getURL(category, name, 0);
  if (url == url_) return;
  url_ = std::move(url);
  if (animations.contains(url_)) return start();
  AssetLoader* file = Engine3D::io.loadObj(url_, on<&GameClip2D::loaded>(this));
  if (!file) return setSkin("");
  file->onError(on(this, [this](AssetLoader& failed) {
    if (failed.key == url_) setSkin("");
  }));
}

void GameClip2D::loaded(AssetLoader& file) {
  if (!animations.contains(file.key)) {
    ByteView atlas = file.asset["info"]["tex"].bytes();
    auto texture = make<TextureSet>(Bytes(atlas.begin(), atlas.end()), file.key,
                                    make<AnimTexReLoader>(file.key, file.index()));
    PackMgr::addTexture(file.key, texture);
    animations[file.key] = framesOf(file.asset);
  }
  if (file.key == url_) start();
}

void GameClip2D::start() {
  frame_ = 0;
  setSkin(animations[url_].empty() ? "" : url_);
  showFrame();
  if (scene()) App::timer.doLoop(frameSpeed, on<&GameClip2D::step>(this));
}

void GameClip2D::showFrame() {
  const std::vector<Frame>& frames = animations[skin()];
  if (frames.empty()) return;
  const Frame& frame = frames[frame_ % frames.size()];
  setUVRect(frame.part);
  setSize(frame.width, frame.height);
  setOffsetX(frame.offset.x);
  setOffsetY(frame.offset.y);
}

void GameClip2D::step() {
  ++frame_;
  showFrame();
}

void GameClip2D::setScene(Scene3D* scene) {
  UIImage::setScene(scene);
  if (scene)
    App::timer.doLoop(frameSpeed, on<&GameClip2D::step>(this));
  else
    App::timer.clearTimer(on<&GameClip2D::step>(this));
}
