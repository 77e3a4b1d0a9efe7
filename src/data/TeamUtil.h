#pragma once

namespace TeamUtil {
enum Agree { AGREE_INVITE, AGREE_APPLY };             // what is agreed to
enum State { TEAM_EMPTY, TEAM_MEMBER, TEAM_LEADER };  // of the own character
}  // namespace TeamUtil
