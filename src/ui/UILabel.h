#pragma once
#include "ui/UIBase3D.h"

// A text. It never scales: its size is the box that the lines are aligned in and wrapped at.
class UILabel : public UIBase3D {
 public:
  explicit UILabel(std::string text = {});

  std::string text() const { return text_; }
  virtual void setText(std::string text);  // "\n" and the two characters \ and n break the line
  bool isHtml() const { return isHtml_; }
  void setIsHtml(bool html);  // the text is markup: font, a, br

  int size() const { return size_; }
  void setSize(int size);
  const std::string& align() const {
    return align_;
  }  // "left", "center", "right"; "none" cuts off what is outside
  void setAlign(std::string align);
  bool wordWrap() const { return wordWrap_; }
  void setWordWrap(bool wrap);
  double leading() const { return leading_; }  // between the lines
  void setLeading(double units);
  double scrollV() const { return scrollV_; }  // how far a text that is too high is scrolled, 0 to 1
  void setScrollV(double part);

  double width() const override { return width_; }
  double height() const override { return height_; }
  void setWidth(double width) override;
  void setHeight(double height) override;
  double measureWidth() const override { return width(); }
  double measureHeight() const override { return textHeight() + 2; }
  double textWidth() const;
  double textHeight() const;

  void setColor(uint32_t color) override;

  // A link "event:..." was tapped: what follows the colon.
  Handler<std::string> linkHandler;
  void pointer(const PointerEvent& event) override;
  bool hits(Point point) const override;  // only where there are links

 private:
  std::string text_;
  std::string align_ = "left";
  int size_ = 12;
  double leading_ = 4, scrollV_ = 0;
  double width_ = 100, height_ = 100;
  bool isHtml_ = false, wordWrap_ = false;
};
using Label = UILabel;
