#include <gtest/gtest.h>

#include "game/GlobalVar.h"
#include "game/UserData.h"

namespace {
// Who was played, and what features remember of it, goes with the test.
class Player : public testing::EmptyTestEventListener {
  void OnTestEnd(const testing::TestInfo&) override {
    GlobalVar::dispose();
    UserData::getInstance().dispose();
  }
};
const bool listens = (testing::UnitTest::GetInstance()->listeners().Append(new Player), true);
}  // namespace
