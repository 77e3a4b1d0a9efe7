#pragma once
#include "base/EventControl.h"
#include "base/Value.h"
#include "data/table/TableKey.h"

namespace EventControl {
inline constexpr Event<> sceneMood{"sceneMood"};  // places look otherwise from now on
}

// Days on which some places have another light, other weather, lamps and music than the tables say, and
// people other words. Whoever knows of such a day tells it:
//   {"scenes": [10100], "light": {"all": "#2a247090"}, "weather": "weather-lanterns", "lamps": "lamp-feast",
//    "music": "feast-lamps", "says": {"800500006": "写短点，船小。"},
//    "more": {"10100": [{"cid": "paper-boats", "px": 330, "py": 1440}]}}  // effects that stand there, too
namespace SceneMood {
const Value& of(int scene);                 // none: it is as every day
std::string words(const TableKey& person);  // "": what he always says
void change(const Value& mood);
}  // namespace SceneMood
