#include "ui/UILabel.h"

#include "base/Text.h"
#include "base/Type.h"
#include "ui/Styles.h"

namespace {
const Type& type = Type::add<UILabel, UIBase3D>("Label")
                       .property<&UILabel::text, &UILabel::setText>("text")
                       .property<&UILabel::isHtml, &UILabel::setIsHtml>("isHtml")
                       .property<&UILabel::size, &UILabel::setSize>("size")
                       .property<&UILabel::align, &UILabel::setAlign>("align")
                       .property<&UILabel::align, &UILabel::setAlign>("autoSize")
                       .property<&UILabel::wordWrap, &UILabel::setWordWrap>("wordWrap")
                       .property<&UILabel::leading, &UILabel::setLeading>("leading")
                       .property<&UILabel::scrollV, &UILabel::setScrollV>("scrollV");
}  // namespace

UILabel::UILabel(std::string text) {
  setColor(Styles::labelColor);
  setText(std::move(text));
}

void UILabel::setText(std::string text) { text_ = std::move(text); }
void UILabel::setIsHtml(bool html) { isHtml_ = html; }
void UILabel::setSize(int size) { size_ = size; }
void UILabel::setAlign(std::string align) { align_ = std::move(align); }
void UILabel::setWordWrap(bool wrap) { wordWrap_ = wrap; }
void UILabel::setLeading(double units) { leading_ = units; }
void UILabel::setScrollV(double part) { scrollV_ = part; }
void UILabel::setWidth(double width) { width_ = width; }
void UILabel::setHeight(double height) { height_ = height; }
void UILabel::setColor(uint32_t color) { UIBase3D::setColor(color); }
double UILabel::textWidth() const { return codePoints(text_) * size_; }
double UILabel::textHeight() const { return size_; }
void UILabel::pointer(const PointerEvent& event) { UIBase3D::pointer(event); }
bool UILabel::hits(Point point) const { return false; }
