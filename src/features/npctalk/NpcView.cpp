#include <set>

#include "data/ErrorUtil.h"
#include "data/Tables.h"
#include "game/ErrAlert.h"
#include "game/Feature.h"
#include "item/ItemDataManager.h"
#include "layout/npc_renwuUI.h"
#include "quest/TaskDataManager.h"
#include "ui/App.h"
#include "widgets/Basebox.h"
#include "widgets/NewbieControl.h"

namespace {

constexpr int patience = 4000;  // milliseconds until it is taken without a tap

// Somebody thanks for a quest of the main line. The next tap hands it in, wherever it is; a finger that was
// down when he began to talk does not.
class NpcView : public npc_renwuUI {
 public:
  NpcView() {
    App::mouse->stage.pushMeagss(GLTouchEvent::TOUCH_BEGIN, on(this, [this](const PointerEvent& event) {
                                   if (isPopup()) fingers_.insert(event.touch);
                                 }));
    App::mouse->stage.pushMeagss(GLTouchEvent::TOUCH_TAB, on(this, [this](const PointerEvent& event) {
                                   if (fingers_.erase(event.touch) && isPopup() && !isThing(event.hit))
                                     handIn();
                                 }));
    whileShown(EventControl::r_track_complete, on(this, [this](int id) {
                 if (id == tid_) offer();
               }));
    whileShown(EventControl::settasktrckdata, on<&NpcView::check>(this));
    whileShown(EventControl::taskupdate, on<&NpcView::check>(this));
  }

  void setDataSource(const Value& talk) override {
    auto task = TaskDataManager::getTaskByID(tid_ = talk["tid"].i());
    if (!task) return;
    const RobotRow& npc = Definitions::getRobot(talk["npcid"]);
    folk->loadSkin("assets/folk/" + talk["npcid"].s() + ".png");
    npcname->setText(npc.name);
    npckind->setText(npc.row["kind"].s());
    renwu_name->setText("“" + task->taskname() + "”");
    bool done = task->tState == TaskConfig::DELIVER;
    renwuduihua->setText(task->row()[done ? "complete" : "accept"]["detail"].s());
    const Value& award = task->row()["award"]["goods"];
    gains->setText(Items::gains(award));
    goods->setArray(Items::things(award));
    offer();
  }

 private:
  void appeared() override { fingers_.clear(); }
  void vanished() override {
    tid_ = 0;
    App::timer.clearTimer(on<&NpcView::handIn>(this));
  }

  void offer() {
    but_send->setDisabled(false);
    taken_ = false;
    NewbieControl::show(this, "npc_renwu", but_send.get());
    App::timer.doOnce(patience, on<&NpcView::handIn>(this));
  }

  void handIn() {
    constexpr int bagIsFull = 101352;
    App::timer.clearTimer(on<&NpcView::handIn>(this));
    if (!tid_ || taken_) return;
    if (ItemDataManager::baglen() - ItemDataManager::userItemNum() < goods->length())
      return ErrAlert::AlertCode(bagIsFull);
    taken_ = true;
    but_send->setDisabled(true);
    SendEvent(EventControl::s_task_complete, tid_, 0);
    if (App::sound) App::sound("taskclick");
  }

  // Handed in, or no longer to be handed in here.
  void check() {
    auto task = TaskDataManager::getTaskByID(tid_);
    if (!task || task->tState == TaskConfig::ACCEPTED) close();
  }

  static bool isThing(Node3D* hit) {  // he only wants to know what it is
    for (; hit; hit = hit->parent())
      if (dynamic_cast<Basebox*>(hit)) return true;
    return false;
  }

  int tid_ = 0;
  bool taken_ = false;
  std::set<int> fingers_;  // those that came down since
};

const Feature feature =
    Feature().window<NpcView>("npc_renwu", {.module = true, .anew = true, .inScene = true});

}  // namespace
