#pragma once
#include "game/Feature.h"
#include "widgets/AwardsView.h"

// The events of a server's first days, in the welfare hall, and those that are given away, in a hall of their
// own. The server lists both, with the type of each, by which its page is chosen.
struct Opening {
  std::string title, period;  // from its first day to its last
  static Opening of(int event);
};

// A page for events of that type, in either hall. It is told {id}.
template <std::derived_from<View> Page>
Feature openingPage(int type, std::source_location here = std::source_location::current()) {
  return Feature(here)
      .page<Page>("fuli", {.index = -type})
      .template page<Page>("fulibaisong", {.index = -type});
}

// One with a line for each reward. What it is about stands in the server's settings, or in its texts.
class OpeningAwards : public AwardsView {
 public:
  using AwardsView::AwardsView;

 protected:
  void describe() override;
  std::string clock() const override { return Opening::of(activity()).period; }
};
