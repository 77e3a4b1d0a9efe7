#include "ui/LayoutBox.h"

#include <algorithm>

#include "base/Type.h"

namespace {
const Type& base = Type::add<LayoutBox, Box>("LayoutBox")
                       .property<&LayoutBox::space, &LayoutBox::setSpace>("space")
                       .property<&LayoutBox::align, &LayoutBox::setAlign>("align")
                       .method<&LayoutBox::refresh>("refresh");
const Type& vertical = Type::add<VBox, LayoutBox>("VBox");
const Type& horizontal = Type::add<HBox, LayoutBox>("HBox").field<&HBox::autoWidth>("autoWidth");
}  // namespace

void LayoutBox::setSpace(double units) {
  space_ = units;
  refresh();
}

void LayoutBox::setAlign(std::string align) {
  align_ = std::move(align);
  refresh();
}

void LayoutBox::addChildAt(const Ref<Node3D>& node, int index) {
  Box::addChildAt(node, index);
  refresh();
}

Ref<Node3D> LayoutBox::removeChild(Node3D* node) {
  refresh();
  return Box::removeChild(node);
}

std::vector<UIBase3D*> LayoutBox::items() const {
  std::vector<UIBase3D*> all;
  for (const Ref<Node3D>& child : children())
    if (auto component = dynamic_cast<UIBase3D*>(child.get())) all.push_back(component);
  return all;
}

double VBox::measureHeight() const {
  const_cast<VBox*>(this)->changeItems();  // moves the items only
  double most = 0;
  for (UIBase3D* item : items()) most = std::max(most, item->y() + item->measureHeight() * item->scaleY());
  return most;
}

void VBox::changeItems() {
  double widest = 0, y = 0;
  for (UIBase3D* item : items()) widest = std::max(widest, item->measureWidth());
  for (UIBase3D* item : items()) {
    item->setY(y);
    y += item->measureHeight() + space();
    double room = widest - item->measureWidth();
    if (align() == LEFT) item->setX(0);
    if (align() == CENTER) item->setX(room / 2);
    if (align() == RIGHT) item->setX(room);
  }
}

void HBox::changeItems() {
  std::vector<UIBase3D*> row = items();
  std::stable_sort(row.begin(), row.end(), [](UIBase3D* a, UIBase3D* b) { return a->x() < b->x(); });
  double highest = 0, x = 0;
  for (UIBase3D* item : row) highest = std::max(highest, item->measureHeight());
  for (UIBase3D* item : row) {
    item->setX(x);
    x += item->measureWidth() + space();
    double room = highest - item->measureHeight();
    if (align() == TOP) item->setY(0);
    if (align() == MIDDLE) item->setY(room / 2);
    if (align() == BOTTOM) item->setY(room);
  }
  if (autoWidth && x) setWidth(x);
}
