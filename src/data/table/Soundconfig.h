#pragma once
#include <string_view>

// The short sounds of the interface, by the names of their files.
namespace Soundconfig {
inline constexpr std::string_view chuansong = "chuansong";  // a route teleports
inline constexpr std::string_view fly = "fly";              // a teleport was granted
inline constexpr std::string_view incangku = "incangku";    // into the warehouse
inline constexpr std::string_view gnopen = "gnopen";        // a new function
inline constexpr std::string_view buy = "buy";
inline constexpr std::string_view wakuang = "wakuang";        // mining begins
inline constexpr std::string_view regok = "regok";            // enhanced
inline constexpr std::string_view regerr = "regerr";          // not enhanced
inline constexpr std::string_view shiqu = "shiqu";            // picked up
inline constexpr std::string_view huishou = "huishou";        // recycled
inline constexpr std::string_view taskClick = "taskclick";    // a quest is taken or handed in
inline constexpr std::string_view zhengli = "zhengli";        // the bag is sorted
inline constexpr std::string_view jihuo = "jihuo";            // activated
inline constexpr std::string_view zhuansheng = "zhuansheng";  // reborn
inline constexpr std::string_view open = "open";              // a window
inline constexpr std::string_view lvlup = "shengji";
inline constexpr std::string_view bodyclick = "bodyClick";  // equipment is put on
}  // namespace Soundconfig
