#pragma once
#include "ui/EditText.h"
#include "ui/UIImage.h"
#include "ui/UILabel.h"

// A text that the player types. A tap puts the caret there and calls the phone's keyboard, a drag selects.
class TextInput : public UILabel {
 public:
  explicit TextInput(std::string text = {});

  // On events().
  static constexpr Event<> CHANGE{"change"};  // the player changed the text
  static constexpr Event<> FOCUS_IN{"focusIn"};
  static constexpr Event<> FOCUS_OUT{"focusOut"};

  std::string text() const override { return edit_.text(); }
  void setText(std::string text) override;

  const std::string& restrict() const { return edit_.restrict; }  // what may be typed: "0-9a-z_"
  void setRestrict(std::string characters) { edit_.restrict = std::move(characters); }
  int maxChars() const { return edit_.maxChars; }  // 0: any number
  void setMaxChars(int count) { edit_.maxChars = count; }
  bool asPassword() const { return asPassword_; }
  void setAsPassword(bool hide);
  bool editable() const { return editable_; }
  void setEditable(bool editable);
  std::string softKeyboardType;  // "number": the phone shows digits

  // The one that the keyboard writes to; null when there is none.
  static TextInput* focused();
  void focus();
  static void blur();

  // From the keyboard, for the focused one.
  enum class Key { left, right, home, end, backspace, erase, enter, selectAll, copy, cut, paste };
  void key(Key key, bool select = false);
  void type(std::string_view text);
  void compose(std::string_view text);  // shown at the caret, and replaced by what follows

  void setWidth(double width) override;
  void setHeight(double height) override;
  void setScene(Scene3D* scene) override;
  void pointer(const PointerEvent& event) override;
  bool hits(Point point) const override { return Rect{0, 0, width(), height()}.contains(point); }

 private:
  void changed();  // by the player
  void layout();
  void blink();

  EditText edit_;
  bool asPassword_ = false, editable_ = true;
  double scroll_ = 0;
  const Ref<UIImage> selection_, caret_;
};
