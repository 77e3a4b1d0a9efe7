#include "quest/TaskTrackItemVO.h"

std::string TaskTrackItemVO::trackText() const {
  if (!desc.empty()) return "<mb>chengjiu," + desc + ",0</mb>";
  if (tState <= TaskConfig::ACCEPT) return row()["target"].s();
  if (tState != TaskConfig::DELIVER) return row()["track"]["exec"].s();
  std::string text = row()["track"]["comp"].s();
  return text.empty() || !completeid() ? text : TaskUtil::regTaskCompTarget(text, completeid());
}

TaskUtil::Route TaskTrackItemVO::autoRoute() const { return TaskUtil::getAutoVobyTaskStr(trackText()); }
