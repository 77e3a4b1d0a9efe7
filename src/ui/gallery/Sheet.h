#pragma once
#include "ui/Dialog.h"
#include "ui/UILabel.h"

// A page of the gallery that shows components.
class Sheet : public Dialog {
 protected:
  static constexpr uint32_t gold = 0xF6CF7C, paper = 0xF3E9D6, quiet = 0xC3B3A8, ink = 0x3A2028;

  Sheet();

  template <class T>
  static Ref<T> put(Node3D& parent, Ref<T> component, double x, double y, double width = 0,
                    double height = 0) {
    component->setX(x);
    component->setY(y);
    if (width) component->setWidth(width);
    if (height) component->setHeight(height);
    parent.addChild(component);
    return component;
  }
  template <class T>
  Ref<T> put(Ref<T> component, double x, double y, double width = 0, double height = 0) {
    return put(*this, component, x, y, width, height);
  }
  static Ref<UILabel> text(Node3D& parent, const std::string& text, double x, double y, int size = 22,
                           uint32_t color = paper);
  Ref<UILabel> text(const std::string& text, double x, double y, int size = 22, uint32_t color = paper) {
    return Sheet::text(*this, text, x, y, size, color);
  }
  void heading(const std::string& title, double x, double y, double width);
};
