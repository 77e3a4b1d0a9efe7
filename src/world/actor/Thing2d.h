#pragma once
#include <array>
#include <map>
#include <string>

#include "base/Ref.h"
#include "engine/text/TextLine.h"
#include "world/actor/Bar2d.h"

class Thing;

// What stands over an actor's head: its name, above it its guild or what it is for, and its health.
class Thing2d : public Counted {
 public:
  explicit Thing2d(Thing& thing) : thing_(thing) {}

  void added();  // the actor came into view
  void removeTolayer();

  bool named() const;        // in battles most are not
  void ShowName(bool show);  // most monsters have theirs shown only while they are selected
  void upDateName();         // something that it says has changed
  void updataBar();          // health or inner power has
  void upDatePos();

  // Something else there: the sign of a camp, a button to tap. `place` counts from the head, upward below 0;
  // null takes it away.
  void setSign(const std::string& name, const Ref<UIBase3D>& sign, Point place = {});
  static constexpr const char* speech = "says";   // the sign that is read, and lies on no icon and no name
  static constexpr const char* picture = "name";  // of those whose name is drawn
  // Of two names that touch this one moves up. Null: it is where it belongs.
  void keepOff(const Thing2d* other);
  // Under these parts of the screen names are faint: the frame of play, and names that matter more. To them
  // comes this one when it can be read. It fades by such a part of the way.
  void keepClear(std::vector<Rect>& covered, double step = 0.5);
  void coverBySpeech(std::vector<Rect>& covered) const;
  void follow();                    // the camera has moved: what is tapped or read stays in the free middle
  bool tapSign(Point place) const;  // a tap at this place of the map was for one of them

  void setAlpha(double alpha);
  void setVisible(bool visible);
  double getNameheight() const;  // titles stand above it

 private:
  enum Line { Name, Family, lines };  // from the head up
  void removeLines();
  void showPicture();
  Rect lineArea() const;
  static bool staysFree(const std::string& name, const UIBase3D& sign);
  void setLine(Line line, const std::string& text, uint32_t color);

  Thing& thing_;
  std::array<Ref<TextLine>, lines> lines_;  // null where there is nothing to say
  Ref<Bar2d> bar_;                          // null while it is hidden
  std::map<std::string, std::pair<Ref<UIBase3D>, Point>> signs_;
  bool visible_ = true;
  double lifted_ = 0;  // to make room
  double clear_ = 1;   // how much of the names is seen
};
