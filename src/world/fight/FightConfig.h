#pragma once
#include "base/EventControl.h"
#include "base/Int64.h"
#include "data/record/UsData.h"

namespace EventControl {
// Who is selected, for the portraits: another player, a boss; null when it is somebody else, or nobody.
inline constexpr Event<Ref<UsData>> Click_other{"Click_other"};
inline constexpr Event<Ref<AnData>> Click_Boss{"Click_Boss"};
}  // namespace EventControl

struct SkillVO;

// Whom the own character has chosen, and whom else a skill of its hits.
namespace FightConfig {

Int64 selectID();       // zero: nobody. He wears a ring at his feet
void select(Int64 id);  // anybody in the scene but oneself
void clearSelectID();
void changed(Int64 id);  // what the portraits show of him

// Chooses the next of those in view, chiefs first, then by distance. Each time another one, until all had
// their turn.
enum Kind : int { monsters, players, both };
void autoSelectThing(Kind kind = monsters);

// Adds to `targets` whom else the skill hits around that cell, until there are `most`.
void getCanattanimal(Point cell, const SkillVO& skill, std::vector<Int64>& targets, int most);
bool isLIne(Point cell, Point other, int dir, int steps = 2);  // on the cell, or so many further that way

}  // namespace FightConfig
