#include "ui/UI3D.h"

#include "engine/Layer.h"
#include "ui/UIImage.h"
#include "ui/stage/StageObj.h"

void UI3D::open(Layer& layer, const Ref<UIBase3D>& windows) {
  wrapperRoot = make<GameObject3D>();
  wrapperRoot->passIndex = 1;
  wrapperRoot->addChild(wrapperMainui);
  wrapperRoot->addChild(windows);
  layer.add(wrapperRoot);
  fit();
}

void UI3D::close() {
  if (!wrapperRoot) return;
  wrapperMainui->removeAllChild();
  wrapperRoot->removeAllChild();
  wrapperRoot->removeFromLayer();
  wrapperRoot = nullptr;
}

// The engine counts in units of the world.
void UI3D::fit() {
  if (wrapperRoot) wrapperRoot->setScale(1 / StageObj::BSIZEX(), 1 / StageObj::BSIZEY());
}

static void collect(const Node3D& node, std::vector<Rect>& all) {
  for (const Ref<Node3D>& child : node.children()) {
    if (!child->visible()) continue;
    const double most = StageObj::stageWidth() / 2;  // wider ones are bars and veils
    if (auto picture = dynamic_cast<const UIImage*>(child.get()); picture && picture->width() < most) {
      const Point from = picture->localToGlobal({}),
                  to = picture->localToGlobal({picture->width(), picture->height()});
      all.push_back({from.x, from.y, to.x - from.x, to.y - from.y});
    }
    collect(*child, all);
  }
}

std::vector<Rect> UI3D::covered() {
  std::vector<Rect> all;
  collect(*wrapperMainui, all);
  return all;
}

void UI3D::addToStage() { wrapperMainui->addChild(rootui); }

void UI3D::removeFromStage() {
  if (rootui) rootui->removeSelf();
}
