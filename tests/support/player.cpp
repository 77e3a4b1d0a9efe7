#include <gtest/gtest.h>

#include "game/GlobalVar.h"
#include "game/UserData.h"
#include "net/MobileConfig.h"

namespace {
// Who was played, what features remember of it, and the settings go with the test.
class Player : public testing::EmptyTestEventListener {
  void OnTestEnd(const testing::TestInfo&) override {
    GlobalVar::dispose();
    UserData::getInstance().dispose();
    MobileConfig::reload();
  }
};
const bool listens = (testing::UnitTest::GetInstance()->listeners().Append(new Player), true);
}  // namespace
