#include "support/support.h"

#include <vector>

#include "base/Clock.h"
#include "base/Log.h"
#include "base/Loop.h"

namespace {
std::vector<std::string> expected;

void judge(Log::Kind kind, std::string_view line) {
  if (kind == Log::Kind::log) return;
  for (auto text = expected.begin(); text != expected.end(); ++text)
    if (line.find(*text) != line.npos) {
      expected.erase(text);
      return;
    }
  ADD_FAILURE() << "unexpected in the log: " << line;
}

class EachTest : public testing::EmptyTestEventListener {
  void OnTestStart(const testing::TestInfo&) override {
    Clock::set(1000);
    Log::setSink(judge);
    expected.clear();
  }
  void OnTestEnd(const testing::TestInfo&) override {
    Counted::sweep();
    for (const std::string& text : expected) ADD_FAILURE() << "missing in the log: " << text;
    Loop::timer.dispose();
  }
};
}  // namespace

void expectWarning(std::string part) { expected.push_back(std::move(part)); }

int main(int count, char** arguments) {
  testing::InitGoogleTest(&count, arguments);
  testing::UnitTest::GetInstance()->listeners().Append(new EachTest);
  return RUN_ALL_TESTS();
}
