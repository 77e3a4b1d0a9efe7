#include "ui/App.h"

#include "base/Config.h"
#include "base/Type.h"
#include "engine/Instance3D.h"
#include "ui/PackMgr.h"
#include "ui/UILayout.h"

void App::init(Layer& layer) {
  if (!mouse) {
    PackMgr::init();
    mouse = make<UIMouseMgr>();
    dialog = make<DialogManager>();
    tip = make<TipManager>();
    drag = make<DragManager>();
  }
  main = make<UIBase3D>();
  main->addChild(dialog);
  main->addChild(tip);
  UI3D::open(layer, main);
  Instance3D::current->mouseMgr = mouse;
}

void App::setParameters(const Value& parameters) {
  const Type* config = Type::find("Config");
  for (auto [name, text] : parameters.items())
    if (const Type::Member* member = config->member(name)) member->set(nullptr, text);
}

void App::dispose() {
  dialog->closeAll();  // first: their handlers may ask for more of what follows
  tip->closeAll();
  main->removeAllChild();
  UI3D::close();
  render.dispose();
  timer.dispose();
}

void App::resize(int width, int height) {
  StageObj::changeStage(width, height);
  Instance3D& screen = *Instance3D::current;
  screen.cameraResizeScaleX = StageObj::mobileWidth / width;
  screen.cameraResizeScaleY = StageObj::mobileHeight / height;
  screen.resize(width, height);
  UI3D::fit();
  UILayout::dolayout();
  stage.SendEvent(RESIZE);
}

void App::addChild(const Ref<Node3D>& node, bool unshift) {
  main->addChildAt(node, unshift ? 0 : main->numChildren());
}
