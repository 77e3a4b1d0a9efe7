#include "loader/Malert.h"

#include "ui/Colors.h"
#include "ui/UIButton.h"
#include "ui/stage/App.h"

namespace {
constexpr double boxWidth = 498, boxHeight = 395, heading = 90, buttonWidth = 190, buttonHeight = 68;
}

Malert::Malert(const std::string& text, const std::string& ok, Handler<> sure, const std::string& cancel,
               Handler<> cancelled) {
  dim_->setColor(0x120D13);
  dim_->setAlpha(0.6);
  addChild(dim_);
  addChild(box_);
  auto panel = make<UIImage>("white");
  panel->setColor(0x241A24);
  panel->setSize(boxWidth, boxHeight);
  panel->standsIn = true;
  panel->loadSkin("assets/loading_m/xiaoxi.wdp",
                  on(panel.get(), [panel = panel.get()] { panel->setColor(0xFFFFFF); }));
  box_->addChild(panel);
  text_->setAlign("center");
  text_->setWordWrap(true);
  text_->setSize(26);
  text_->setLeading(8);
  text_->setColor(Colors::text);
  text_->setX(50);
  text_->setWidth(boxWidth - 100);
  setText(text);
  text_->setY(heading + std::max(0.0, (boxHeight - heading - buttonHeight - 40 - text_->textHeight()) / 2));
  text_->setHeight(text_->textHeight() + 4);
  box_->addChild(text_);
  double middle = (boxWidth - buttonWidth) / 2, apart = cancel.empty() ? 0 : buttonWidth / 2 + 24;
  if (!cancel.empty()) addButton("assets/loading_m/butb.wdp", cancel, middle - apart, std::move(cancelled));
  addButton("assets/loading_m/buta.wdp", ok, middle + apart, std::move(sure));
  App::stage.pushMeagss(App::RESIZE, on<&Malert::place>(this));
  place();
}

void Malert::addButton(const std::string& picture, const std::string& label, double x, Handler<> handler) {
  auto button = make<UIButton>();
  button->setX(x);
  button->setY(boxHeight - buttonHeight - 36);
  auto draw = [button = button.get()](const std::string& skin, uint32_t color) {
    button->setSkin(skin);
    button->setStateNum(1);
    button->image->setColor(color);
    button->setWidth(buttonWidth);
    button->setHeight(buttonHeight);
  };
  draw("white", 0x7A3B34);  // until the picture is there, and if it never comes
  button->image->standsIn = true;
  button->image->loadSkin(picture, on(button.get(), [draw, picture, image = button->image.get()] {
                            draw(picture, 0xFFFFFF);
                            image->setSizeGrid({27, 27, 27, 27});
                          }));
  button->setLabelSize(27);
  button->setLabel(label);
  button->clickHandler = on(this, [this, handler] {
    removeSelf();
    handler();
  });
  box_->addChild(button);
}

void Malert::setScene(Scene3D* scene) {
  UIBase3D::setScene(scene);
  showing = scene ? text_->text() : "";
  if (scene) App::mouse->changed(*this);
}

void Malert::place() {
  dim_->setWidth(StageObj::stageWidth());
  dim_->setHeight(StageObj::stageHeight());
  box_->setX((StageObj::stageWidth() - boxWidth) / 2);
  box_->setY((StageObj::stageHeight() - boxHeight) / 2);
}
