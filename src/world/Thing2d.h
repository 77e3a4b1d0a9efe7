#pragma once
#include <array>
#include <string>

#include "base/Ref.h"
#include "engine/text/TextLine.h"
#include "world/Bar2d.h"

class Thing;

// What stands over an actor's head: its name, above it its guild or what it is for, and its health.
class Thing2d : public Counted {
 public:
  explicit Thing2d(Thing& thing) : thing_(thing) {}

  void added();  // the actor came into view
  void removeTolayer();

  void ShowName(bool show);  // most monsters have theirs shown only while they are selected
  void upDateName();         // something that it says has changed
  void updataBar();          // health or inner power has
  void upDatePos();

  void setAlpha(double alpha);
  void setVisible(bool visible);
  double getNameheight() const;  // titles stand above it

 private:
  enum Line { Name, Family, lines };  // from the head up
  void removeLines();
  void setLine(Line line, const std::string& text, uint32_t color);

  Thing& thing_;
  std::array<Ref<TextLine>, lines> lines_;  // null where there is nothing to say
  Ref<Bar2d> bar_;                          // null while it is hidden
  bool visible_ = true;
};
