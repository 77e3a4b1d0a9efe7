#pragma once
#include "ui/Group.h"
#include "ui/Panel.h"

// A field that shows one of several names. A tap opens the list of them below it, or above it where there is
// no room. The pictures of the list, its buttons and the arrow are the skin's own name followed by "$list",
// "$item" and "$arrow".
class ComboBox : public UIButton {
 public:
  explicit ComboBox(std::string skin = {}, std::string labels = {});
  Handler<int> selectHandler;

  const std::string& labels() const { return names_->labels(); }  // with commas between them
  void setLabels(std::string labels);
  int selectedIndex() const { return names_->selectedIndex(); }  // -1: none
  void setSelectedIndex(int index) { names_->setSelectedIndex(index); }

  bool isOpen() const { return list_->parent(); }
  void open();
  void close() { list_->removeSelf(); }

  void setSkin(std::string skin) override;
  void setScene(Scene3D* scene) override;

 protected:
  void updateBtnGraphics() override;

 private:
  void tapped();
  void chosen(int index);
  void touched(const PointerEvent& event);

  const Ref<Box> list_ = make<Box>();
  const Ref<UIImage> frame_ = make<UIImage>(), arrow_ = make<UIImage>();
  const Ref<Panel> panel_ = make<Panel>();
  const Ref<Tab> names_ = make<Tab>();
};
