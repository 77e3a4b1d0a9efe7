#include "hud/MenuButtons.h"

#include "game/GongnengIsOpen.h"
#include "game/RedDot.h"

Ref<UIButton> menuButton(const MenuButton& entry, double size) {
  constexpr double captionWidth = 116, dot = 26;
  auto button = make<UIButton>(entry.skin);
  button->name = entry.name;
  button->setSize(size, size);
  button->clickHandler = on([entry] {
    if (!GongnengIsOpen::mayPress(entry.name)) return;
    if (entry.tapped) return entry.tapped();
    UIopenManager::Open({.type = entry.window, .index = entry.tab});
  });
  auto label = make<UILabel>(entry.label);
  label->setSize(20);
  label->setColor(0xf3e9d6);
  label->setGlow(0.7);
  label->setAlign("center");
  label->setWidth(captionWidth);
  label->setPosition((size - captionWidth) / 2, size - 4);
  button->addChild(label);
  auto news = make<UIImage>("png.comp.red-dot");
  news->setPosition(size - dot, 0);
  button->addChild(news);
  RedDot::follow(*news, entry.window);
  return button;
}
