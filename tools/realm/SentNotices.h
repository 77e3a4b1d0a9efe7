#pragma once
#include <initializer_list>
#include <set>

#include "data/table/NoticeConst.h"

// The notices that the rules of a file send. They are listed at its top, so that all() knows every notice
// that is sent, and a test finds those that never are:
//   const SentNotices sent{NoticeConst::guildRises};
//   realm.notice(0, NoticeConst::guildRises, guild["name"].s(), level);
class SentNotices {
 public:
  SentNotices(std::initializer_list<int> ids) { all().insert(ids); }
  static std::set<int>& all() {
    static std::set<int> sent;
    return sent;
  }
};
