#pragma once
#include "game/Feature.h"
#include "ui/List.h"

// The pages that features have brought to a window: an entry for each, with its red dot, and the page that is
// chosen. Pages are made when they are first seen. An entry is a row with the fields `title` and `dot`, such
// as the element `Entry`.
//   hall_(make<Hall>("fuli", *entries, *place))
class Hall : public Counted {
 public:
  Hall(std::string window, List& entries, Box& place);

  // The window has appeared: what is there now, and the page that it was asked for, else the first.
  void show(int index = 0);

 private:
  void choose(int row);
  void mark();

  const std::string window_;
  List& entries_;
  Box& place_;
  std::vector<Page> pages_;  // those behind the entries
  std::map<int, Ref<View>> made_;
};
