#pragma once
#include "data/table/Tables.h"

// The portrait of a person, or of whose face he has.
inline std::string faceOf(const Value& npcid) {
  const Value& like = Definitions::getRobot(npcid).row["jid"];
  return "assets/folk/" + (like.none() ? npcid : like).s() + ".png";
}

// Who speaks: the portrait, the name and the usual words of a person, in the layouts of those who have them.
// <Door> is one for somebody who lets one into a place.
template <class Layout>
void introduce(Layout& view, const Value& npcid) {
  const RobotRow& npc = Definitions::getRobot(npcid);
  if (npc) view.folk->loadSkin(faceOf(npcid));
  if constexpr (requires { view.npcname; }) view.npcname->setText(npc.name);
  if constexpr (requires { view.npckind; }) view.npckind->setText(npc.row["kind"].s());
  view.words->setText(npc.row["desc"].s());
}
