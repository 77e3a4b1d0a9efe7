#include "base/EventControl.h"
#include "support/support.h"

constexpr Event<int, std::string> greet{"greet"};

struct Hall : Counted {
  void greeted(int times, const std::string& whom) { heard += std::to_string(times) + whom; }
  void noticed() { heard += "."; }
  std::string heard;
};

struct Bus : testing::Test {
  EventBus bus;
  Ref<Hall> hall = make<Hall>();
};

TEST_F(Bus, callsEachListenerOnceInOrder) {
  bus.pushMeagss(greet, on<&Hall::greeted>(hall.get()));
  bus.pushMeagss(greet, on<&Hall::greeted>(hall.get()));
  bus.pushMeagss(greet, on<&Hall::noticed>(hall.get()));
  bus.SendEvent(greet, 2, "you");
  bus.SendEvent(greet, 3);
  EXPECT_EQ(hall->heard, "2you.3.");
}

TEST_F(Bus, carriesTextsAndValuesForThoseWhoKnowOnlyTheName) {
  bus.pushMeagss(greet, on<&Hall::greeted>(hall.get()));
  Values heard;
  bus.pushMeagss("greet", on([&](const Values& values) { heard = values; }));
  bus.SendEvent("greet", {"5", "her"});
  EXPECT_EQ(hall->heard, "5her");
  bus.SendEvent(greet, 6, "him");
  EXPECT_EQ(heard.at(1).s(), "him");
  bus.SendEvent("nobody", {1});
}

TEST_F(Bus, aFailingListenerCostsOnlyItsCall) {
  bus.pushMeagss(greet, on([](int) { throw std::runtime_error("no mood"); }));
  bus.pushMeagss(greet, on<&Hall::noticed>(hall.get()));
  expectWarning("no mood");
  bus.SendEvent(greet, 1, "x");
  EXPECT_EQ(hall->heard, ".");
}

TEST_F(Bus, noticesThatTwoMeanTheSameName) {
  constexpr Event<int, std::string> another{"greet"};
  bus.pushMeagss(greet, on<&Hall::noticed>(hall.get()));
  bus.SendEvent(greet, 1, "x");
  expectWarning("event declared in two places,greet");
  bus.SendEvent(another, 1, "x");
  EXPECT_EQ(hall->heard, "..");
}

TEST_F(Bus, removalDuringASendLetsItFinish) {
  bus.pushMeagss(greet, on([this] {
                   bus.removeEvent(greet);
                   bus.pushMeagss(greet, on([this] { hall->heard += "new"; }));
                 }));
  bus.pushMeagss(greet, on<&Hall::noticed>(hall.get()));
  bus.SendEvent(greet);
  EXPECT_EQ(hall->heard, ".");
  bus.SendEvent(greet);
  EXPECT_EQ(hall->heard, ".new");
}

TEST_F(Bus, aListenerAddedDuringASendHearsIt) {
  bus.pushMeagss(greet, on([this] { bus.pushMeagss(greet, on<&Hall::noticed>(hall.get())); }));
  bus.SendEvent(greet);
  EXPECT_EQ(hall->heard, ".");
}
