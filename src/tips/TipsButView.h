#pragma once
#include "item/ItemAt.h"

namespace EventControl {
inline constexpr Event<Ref<DragVO>> flauntpro{"flauntpro"};  // the next line of the chat shows it
}

// What can be done with an item, in the order in which it is offered.
namespace TipsButView {

enum Deed {
  USEPRO,
  ZHUANGBEI,
  FORGE,
  ZHULING,
  SHENGJI,
  XILIAN,
  XIEXIA,
  XUANYAO = 8,
  CUIHUI,
  DIUQI,
  CUNRU,
  QUCHU,
  ATHAND,   // it lies beside the skills
  FROMHAND  // no longer
};
const std::string& name(Deed deed);

std::vector<Deed> offered(const PropsVO& item);  // by where it lies and which windows are open
void click(Deed deed, const ItemAt& item);       // unless something else lies there by now

// Where things go from the bag and come back from: a warehouse, a trade. Whoever has its window brings it,
// and while that is open, nothing else is offered. Of several the one counts that was opened last.
struct Store {
  int where;           // see SequenceUtil
  const char* window;  // its name
  bool (*open)();
  void (*put)(const ItemAt& item, int count);  // the player has said how many
  void (*take)(const ItemAt& item, int count);
  int (*proposed)(const PropsVO& item) =
      nullptr;  // are taken out unless he wants others; 0: he has read why not
  void (*destroy)(const ItemAt& item, int count) = nullptr;
  bool (*mayDestroy)() = nullptr;
  bool whole = false;  // what is taken out goes at once and entirely, and needs no room
};
bool add(const Store& store);

}  // namespace TipsButView
