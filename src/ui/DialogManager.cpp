#include "ui/DialogManager.h"

#include <cmath>

#include "ui/StageObj.h"
#include "ui/Tween.h"

DialogManager::DialogManager() : mask_(make<UIImage>("white")) {
  addChild(normal_);
  addChild(top_);
  addChild(modal_);
  mask_->setColor(0);
  mask_->setAlpha(0.4);
}

void DialogManager::center(Dialog& dialog) {
  dialog.setX(std::trunc((StageObj::stageWidth() - dialog.width()) / 2));
  dialog.setY(std::trunc((StageObj::stageHeight() - dialog.height()) / 2));
}

void DialogManager::show(const Ref<Dialog>& dialog, bool closeOther) {
  if (closeOther) normal_->removeAllChild();
  dialog->closeing = false;
  Tween::stop(dialog);
  if (dialog->alpha() != 1) dialog->setAlpha(1);  // reaches all that is in it
  dialog->setScale(1);
  if (dialog->popupCenter) center(*dialog);
  normal_->addChild(dialog);
  std::erase(dialogArr, dialog);
  dialogArr.push_back(dialog);
}

void DialogManager::popup(const Ref<Dialog>& dialog, double alpha, bool needMask) {
  if (needMask) {
    mask_->setAlpha(alpha);
    mask_->setSize(StageObj::stageWidth(), StageObj::stageHeight());
    modal_->addChild(mask_);
  }
  dialog->closeing = false;
  dialog->setScale(1);
  center(*dialog);
  modal_->addChild(dialog);
}

void DialogManager::close(const Ref<Dialog>& dialog) {
  dialog->closeing = true;
  dialog->removeSelf();
  std::erase(dialogArr, dialog);
  sendEvent(DialogClose, dialog->name);
  // The mask is there for the popups: without one it goes, and none of them is left below it, out of reach.
  int last = modal_->numChildren() - 1;
  if (last == 0) modal_->removeChild(mask_);
  if (last > 0 && modal_->getChildAt(last) == mask_) modal_->setChildIndex(mask_, last - 1);
}

void DialogManager::closeAll() {
  normal_->removeAllChild();
  modal_->removeAllChild();
}

void DialogManager::showMask(bool on) {
  if (!on) {
    modal_->removeChild(mask_);
    return;
  }
  mask_->setSize(StageObj::stageWidth(), StageObj::stageHeight());
  modal_->addChildAt(mask_, 0);
}
