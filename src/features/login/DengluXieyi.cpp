#include "features/login/DengluXieyi.h"

#include "layout/dengluxieyiUI.h"
#include "platform/NRTUtils.h"

namespace {
class DengluXieyi : public dengluxieyiUI {
 public:
  DengluXieyi() {
    btn_ok->clickHandler = on(this, [this] { close(); });
    auto text = NRTUtils::readString(NRTUtils::appStoOrDirResolvePath("assets/config/agreement.txt"));
    xieyiTxt->setText(text.value_or(""));
    xieyiTxt->setHeight(xieyiTxt->textHeight() + 4);
    contentBox->refresh();
  }
};
}  // namespace

void showAgreement() {
  static const Ref<DengluXieyi> window = make<DengluXieyi>();
  window->contentBox->scrollTo();
  window->popup(0.5, true);
}
