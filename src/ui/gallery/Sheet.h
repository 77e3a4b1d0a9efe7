#pragma once
#include "ui/Colors.h"
#include "ui/Dialog.h"
#include "ui/UILabel.h"

// A page of the gallery that shows components.
class Sheet : public Dialog {
 protected:
  static constexpr uint32_t gold = Colors::gold, paper = Colors::text, quiet = Colors::second,
                            ink = Colors::paper;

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
