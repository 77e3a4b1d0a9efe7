#pragma once
#include "base/EventControl.h"
#include "ui/Dialog.h"

namespace EventControl {
inline constexpr Event<bool> mobiletask_show{
    "mobiletask_show"};  // the sides of the frame of play, while no window is open
}

// What somebody wants of a window.
struct MenuParams {
  enum Action {
    ACTION_AUTO,  // opens it, or closes it when it shows that tab already
    OPEN,
    CLOSE
  };
  std::string type;  // its name
  int index = 0;     // the tab
  Action action = ACTION_AUTO;
  Value tag;  // what it is to show: the window's dataSource
  bool isCloseOther = true;
};

// The windows of the game by name. Features bring them, see Feature::window. Each is made when it is first
// wanted, and keeps what it holds until the return to the login.
//   UIopenManager::Open({"beibao"});
//   UIopenManager::Open({.type = "juese", .index = 2, .action = MenuParams::OPEN});
namespace UIopenManager {

void Open(const MenuParams& want);
void closeDialog(std::string_view name);
bool isOpen(std::string_view name);
Dialog* getDiaog(std::string_view name);  // null until it was first wanted

bool isKnown(std::string_view name);  // some feature has brought it
std::vector<std::string> names();     // of all that features brought

using Maker = Ref<Dialog> (*)();
// A module window leaves the frame of play as it is.
void add(const std::string& name, Maker maker, bool module);

}  // namespace UIopenManager
