#pragma once
#include "ui/List.h"

// A list of nodes that lie in each other. Each is a record with its `label`, the record that it lies in as
// `nodeParent`, and when it has some itself, `isDirectory` and `isOpen`. A tap opens and closes it. Its row
// finds how far it is to be moved in as `x`.
class Tree : public Box, public IRender {
 public:
  Tree();

  const Ref<List> list = make<List>();  // the rows that no closed node hides
  double spaceLeft = 10;                // how far a node lies within its parent
  bool keepOpenStatus = true;           // new nodes are open where those of the same names were

  const Value& source() const { return source_; }  // all nodes, each behind its parent
  void setSource(const Value& nodes);
  // The same from a document: what lies below its root, each with its attributes. As a text, or as objects
  // with `attributes` and `children`.
  const Value& xml() const { return xml_; }
  void setXml(const Value& document);
  int selectedIndex() const { return list->selectedIndex(); }  // among the rows
  void setSelectedIndex(int index) { list->setSelectedIndex(index); }
  int spaceBottom() const { return list->spaceY(); }  // between the rows
  void setSpaceBottom(int units) { list->setSpaceY(units); }

  void setItemRender(ItemRender render) override { list->setItemRender(std::move(render)); }
  std::string scrollBarSkin() const { return list->scrollBarSkin(); }
  void setScrollBarSkin(std::string skin) { list->setVScrollBarSkin(std::move(skin)); }
  void setWidth(double width) override;
  void setHeight(double height) override;

 private:
  void touched(const PointerEvent& event, int index);
  void showRows();

  Value source_, xml_;
};
