#include "support/support.h"

#include <vector>

#include "base/Clock.h"
#include "base/EventControl.h"
#include "base/Log.h"
#include "base/Loop.h"

namespace {
struct Expected {
  std::string text;
  bool often;
  bool seen = false;
};
std::vector<Expected> expected;

void judge(Log::Kind kind, std::string_view line) {
  if (kind == Log::Kind::log) return;
  for (auto one = expected.begin(); one != expected.end(); ++one) {
    if (line.find(one->text) == line.npos) continue;
    one->seen = true;
    if (!one->often) expected.erase(one);
    return;
  }
  ADD_FAILURE() << "unexpected in the log: " << line;
}

class EachTest : public testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo&) override {
    Clock::run();  // whatever day the last test went to
    Clock::set(1000);
    Log::setSink(judge);
    expected.clear();
  }
  void OnTestEnd(const testing::TestInfo&) override {
    EventControl::bus.dispose();  // who listened there without an owner is gone
    Counted::sweep();
    for (const Expected& one : expected)
      if (!one.seen) ADD_FAILURE() << "missing in the log: " << one.text;
    Loop::timer.dispose();
  }
};
}  // namespace

void expectWarning(std::string part, bool often) { expected.push_back({std::move(part), often}); }

int main(int count, char** arguments) {
  testing::InitGoogleTest(&count, arguments);
  testing::UnitTest::GetInstance()->listeners().Append(new EachTest);
  return RUN_ALL_TESTS();
}
