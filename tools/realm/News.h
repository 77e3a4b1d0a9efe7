#pragma once
#include <set>

// The number of a notice in the table "language_client", as rules send it. It stands at the top of their
// file, and whoever looks for notices that nobody ever sends finds all that are:
//   const News risen{391};
//   realm.notice(0, risen, guild["name"].s(), level);
class News {
 public:
  explicit News(int id) : id_(id) { all().insert(id); }
  operator int() const { return id_; }
  static std::set<int>& all() {
    static std::set<int> sent;
    return sent;
  }

 private:
  int id_;
};
