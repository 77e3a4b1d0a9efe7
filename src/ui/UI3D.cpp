#include "ui/UI3D.h"

#include "engine/Layer.h"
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

void UI3D::addToStage() { wrapperMainui->addChild(rootui); }

void UI3D::removeFromStage() {
  if (rootui) rootui->removeSelf();
}
