// What the server gives for ingots beside its offers. It says which of these run, and scripts show them.
#include "game/JionPanel.h"
#include "widgets/Awards.h"

namespace {

constexpr int again = 8006, redBags = 8009, ofIngots = 29999;

// Nobody asks for red bags: they fall. One activity can be claimed again and again.
const Awards::Activity money[] = {Awards::Activity{{.group = JionPanel::LUA_TEHUI,
                                                    .window = "",
                                                    .limits = "awardlimit",
                                                    .like = [](int id) { return id == redBags ? -1 : 0; }}},
                                  Awards::Activity{{.id = again,
                                                    .group = JionPanel::LUA_TEHUI,
                                                    .window = "",
                                                    .claim = Awards::Cells::stays,
                                                    .limits = "awardlimit"}},
                                  Awards::Activity{{.group = ofIngots, .window = ""}}};

}  // namespace
