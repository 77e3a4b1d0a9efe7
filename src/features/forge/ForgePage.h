#pragma once
#include "features/forge/Deeds.h"
#include "game/UserData.h"
#include "item/ItemDataManager.h"
#include "layout/forge_stageUI.h"
#include "layout/forge_statsUI.h"
#include "ui/UIClipText.h"
#include "widgets/Flourish.h"

// A page of the forge. It keeps where a piece lies and what it is, never the record: others may move it at
// any time.
class ForgePage {
 public:
  virtual ~ForgePage() = default;

  virtual void setData() = 0;                  // nothing is chosen any more
  virtual void setEqvo(EquipVO& piece) = 0;    // the player wants this one; the page says so if it is no good
  virtual bool picks() const { return true; }  // it wants the picker beside it
  virtual int chosen() const { return 0; }     // the place that the picker marks
  virtual bool waits() const { return false; }  // for a result that nobody may read elsewhere before

  Handler<> changed;  // the window follows
};

namespace Forge {

// What it gives now, as the `Stat`s of a list, and how much more after a step.
Value gains(const EquipVO& piece, int reglvl, int jianding);

}  // namespace Forge

// The piece in the middle of the forge. A deed that may fail takes a breath first: the stage darkens, the
// piece glows, and only then the player sees what became of it.
class ForgeStage : public forge_stageUI {
 public:
  ForgeStage();

  void show(const EquipVO* piece);  // null: the player is asked to choose one
  Handler<EquipVO&> taken;          // he chose the one that waits there

  void breathe();             // and nobody speaks of the power that it brought before
  void then(Handler<> told);  // runs when the breath is over; a tap on the stage ends it at once
  void end();                 // nothing came of it
  bool waits() const { return waits_; }
  bool rests() const;  // a result is so new that a tap cannot be meant for the next deed

  void flash(Flourish::Kind kind);    // the result
  void rise(const std::string& old);  // the number that has changed lands, that one leaves
  Point number() const;               // where that stands, on the screen

 private:
  void draw(const EquipVO& piece);
  void take();
  void tell();
  void settle(double seconds);

  const Ref<UIClipText> level_ = make<UIClipText>();
  Point rest_, lands_;  // of the piece and of its number
  bool waits_ = false;
  int64_t since_ = 0, toldAt_ = 0;
  Handler<> told_;
};

// What the piece gives. What it has just gained counts up, and a thread of light leads there.
class ForgeGains : public forge_statsUI {
 public:
  void show(const Value& rows);                // see Forge::gains()
  void rise(Point from, const Value& before);  // on the screen

 private:
  void thread(Point from);
  void flash(UIBase3D& row);
  void count(double part);

  Value before_;  // what it counts up from
  double part_ = 1;
};

// A page for one piece, which stands on the `stage` of its layout.
template <class Layout>
class OnePiece : public Layout, public ForgePage {
 public:
  OnePiece() : Layout(Nested().with<forge_stageUI, ForgeStage>().template with<forge_statsUI, ForgeGains>()) {
    middle().taken = on(this, [this](EquipVO& piece) {
      setEqvo(piece);
      changed();
    });
    this->whileShown(EventControl::eqdata_update, on<&OnePiece::follow>(this));
    this->whileShown(EventControl::UPDATE_AFTER_ITEMCHANGE, on<&OnePiece::follow>(this));
    this->whileShown(EventControl::grown, on<&OnePiece::follow>(this));
  }

  void setData() override {
    middle().end();
    piece_ = {};
    follow();
  }
  void setEqvo(EquipVO& piece) override {
    if (!fits(piece)) return;
    piece_ = piece;
    follow();
  }
  int chosen() const override { return piece_.seq; }
  bool waits() const override { return middle().waits(); }

 protected:
  virtual bool fits(const EquipVO& piece) const = 0;  // else the player reads why not
  virtual void show(const EquipVO* piece) = 0;        // null: none is chosen, or it has gone

  ForgeStage& middle() const { return dynamic_cast<ForgeStage&>(*this->stage); }
  void follow() {
    if (waits()) return;
    const EquipVO* piece = Forge::piece(piece_);
    if (!piece) piece_ = {};
    middle().show(piece);
    show(piece);
  }

  ItemAt piece_;
};
