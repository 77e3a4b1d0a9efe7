#include "people/Asked.h"

#include "game/GlobalVar.h"
#include "game/MessageAlert.h"
#include "support/Screen.h"

struct Invited : testing::Test, Screen {
  ~Invited() override { GlobalVar::dispose(); }
  void by(const std::string& who) {
    Asked::ask({who, on([this, who] { said += who + "+ "; }), on([this, who] { said += who + "- "; })});
  }
  static AlertBox* box() {  // the one that is up
    for (auto& dialog : App::dialog->dialogArr)
      if (auto box = dynamic_cast<AlertBox*>(dialog.get())) return box;
    return nullptr;
  }
  std::string said;
};

// By one after the other, and never over another question.
TEST_F(Invited, answersOneAfterTheOther) {
  MessageAlert::Instance().alertText("买？", {});
  for (const char* who : {"a", "b", "c"}) by(who);
  EXPECT_EQ(box()->wenzi->text(), "买？");
  tap(*box()->but_1);
  pass(1100);
  ASSERT_TRUE(box());
  EXPECT_EQ(box()->wenzi->text(), "a");
  tap(*box()->but_1);
  EXPECT_EQ(said, "a+ ");
  pass(1100);
  tap(*box()->but_2);
  EXPECT_EQ(said, "a+ b- ");
  pass(31'000);  // nobody waits so long
  EXPECT_EQ(said, "a+ b- c- ");
  EXPECT_FALSE(box());
}
