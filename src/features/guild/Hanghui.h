#pragma once
#include "base/Value.h"
#include "data/text/ColorUtil.h"
#include "people/Guild.h"
#include "ui/List.h"

// What the pages of the guild's window share.
namespace Hanghui {

inline constexpr const char* window = "hanghui";
enum Pages { info, chat, store, buildings, list, activities, join = 9 };  // by their places in the window

bool inGuild();
Value coloured(std::string text, uint32_t color);  // for a label in a row
Value members(const Hhvo& guild);                  // 12/30, red when it is full
bool isFull(const Hhvo& guild);

// The record of a row: a guild or somebody, by his `id`.
template <class Data>
struct Row : List::Entry {
  explicit Row(Data data) : data(std::move(data)) {}
  bool isSame(const List::Entry& other) const override {
    auto* one = dynamic_cast<const Row*>(&other);
    return one && one->data.id == data.id;
  }
  const Data data;
};

inline constexpr uint32_t white = ColorUtil::text;
using ColorUtil::danger, ColorUtil::gold, ColorUtil::good, ColorUtil::off;

void menu(const H_uservo& member);  // what the player can do with somebody of the own guild
Value today();                      // what the guild does together today: lan_name, lan_time; none: nothing
inline constexpr Event<int> turnTo{"hanghui_turnTo"};  // another page of the window
void donate();                                         // gold for the funds
void found(int kind);  // the dialog that founds a guild; 1: from the invitation

}  // namespace Hanghui
