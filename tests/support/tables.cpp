#include <gtest/gtest.h>

#include "data/Fresh.h"

namespace {
// Tables and texts go with the test that brought them.
class Tables : public testing::EmptyTestEventListener {
  void OnTestEnd(const testing::TestInfo&) override {
    Definitions::dispose();
    ErrorUtil::dispose();
  }
};
const bool listens = (testing::UnitTest::GetInstance()->listeners().Append(new Tables), true);
}  // namespace
