#include "item/Owner.h"
#include "layout/shengjiUI.h"
#include "support/Screen.h"
#include "ui/App.h"

using namespace ItemDataManager;

namespace {

struct Better : Screen, Owner {
  // What the prompt shows; "" while there is none.
  std::string offered() {
    auto* view = dynamic_cast<shengjiUI*>(View::shown(shengjiUI::path, *App::dialog));
    return view ? view->lab_name->text() : "";
  }
  void arrives(int seq, int cid) {
    Value(role()["items"]).push(Value::object({{"seq", seq}, {"cid", cid}, {"count", 1}}));
    add({seq, cid});
  }
};

}  // namespace

TEST_F(Better, offersWhatIsBetterOneAfterTheOther) {
  own({{20030, 210200003}, {10001, 102101001}});
  arrives(20001, 102101002);
  EXPECT_EQ(offered(), "长剑");
  arrives(20002, 102401001);
  arrives(20003, 102401002);
  EXPECT_EQ(offered(), "长剑");
  pass(2900);
  EXPECT_EQ(getDataByPart(1)->name, "剑");
  pass(200);  // nobody touched it
  becomes("20001:剑x1 20002:戒x1 20003:好戒x1 20030:仙露x1 10001:长剑+0 ");
  EXPECT_EQ(offered(), "戒");
}
