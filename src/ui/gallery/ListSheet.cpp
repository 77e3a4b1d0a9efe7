#include "ui/ComboBox.h"
#include "ui/LayoutBox.h"
#include "ui/Tree.h"
#include "ui/gallery/Gallery.h"
#include "ui/gallery/Sheet.h"

// The components that hold others, the second picture of the gallery.
namespace {

class ListSheet : public Sheet {
 public:
  ListSheet() {
    friends();
    bag();
    rules();
    quests();
    settings();
  }

 private:
  struct Friend : Box {
    const Ref<UILabel> name = text(*this, "", 108, 20, 29), state = text(*this, "", 108, 62, 20, quiet);
    const Ref<UIImage> face = make<UIImage>();
    const Ref<UIButton> invite = make<UIButton>("png.states.button", "组队");

    Friend() {
      setSize(470, 108);
      addChildAt(put(*this, make<UIImage>("png.comp.card"), 0, 0, 470, 108), 0);
      auto chosen = put(*this, make<UIImage>("png.comp.card-chosen"), 0, 0, 470, 108);
      chosen->name = "selectBox";
      setChildIndex(chosen, 1);
      put(*this, face, 14, 12, 84, 84);
      put(*this, invite, 340, 24, 116, 60)->setLabelSize(24);
      state->setIsHtml(true);
    }
    void setDataSource(const Value& data) override {
      Box::setDataSource(data);
      if (data.none()) return;
      face->setSkin("png.comp.class-" + data[2].s());
      name->setText(data[0].s());
      state->setText(data[1].s());
      invite->setDisabled(data[3].b());
    }
  };

  void friends() {
    heading("列表", 40, 36, 470);
    auto list = make<List>();
    list->setItemRender([] { return make<Friend>(); });
    list->setSpaceY(9);
    list->setVScrollBarSkin("png.comp.vscroll");
    put(list, 40, 84, 470, 400);
    const char* online = " ·\u00A0<font color='#9be8c6'>在线</font>";
    Value all = Value::list();
    for (int i = 0; i < 8; ++i)
      all.push(i % 3 == 0   ? Value::list({"云浅雪", "法师 42级" + std::string(online), "mage", false})
               : i % 3 == 1 ? Value::list({"沧澜", "战士 45级" + std::string(online), "warrior", false})
                            : Value::list({"玄微子", "道士 40级 · 两天前", "taoist", true}));
    list->setArray(all);
    list->setSelectedIndex(1);
    list->scrollBar()->setValue(40);
  }

  struct Slot : Box {
    const Ref<UIImage> rim = put(*this, make<UIImage>(), 0, 0), item = put(*this, make<UIImage>(), 4, 4);
    Slot() { setSize(81, 81); }
    void setDataSource(const Value& data) override {
      rim->setSkin(data["rim"].none() ? "png.comp.slot" : "png.comp.slot-" + data["rim"].s());
    }
  };

  void bag() {
    auto tab = make<Tab>("全部,装备,药品", "png.states.tab");
    tab->setLabelSize(27);
    tab->setSpace(8);
    tab->setSelectedIndex(0);
    heading("页签与格子", 570, 36, 390);
    put(tab, 570, 84, 390, 58);
    auto list = make<List>();
    list->setItemRender([] { return make<Slot>(); });
    list->setRepeatX(4);
    list->setSpaceX(22);
    list->setSpaceY(9);
    list->setVScrollBarSkin("png.comp.vscroll");
    put(list, 570, 160, 390, 324);
    const char* rims[] = {"orange", "violet", "blue", "green", "white"};
    Value all = Value::list();
    for (int i = 0; i < 40; ++i)
      all.push(i < 14 ? Value::object({{"rim", rims[i * 7 % 5]}}) : Value::object());
    list->setArray(all);
  }

  void rules() {
    heading("面板", 570, 510, 390);
    auto panel = put(make<Panel>(), 570, 554, 390, 160);
    panel->setVScrollBarSkin("png.comp.vscroll");
    auto all = put(*panel, make<VBox>(), 0, 0);
    all->setSpace(10);
    for (const char* line : {"一、每日可祈福三次，午夜重置。", "二、行会成员一同祈福，所得加倍。",
                             "三、背包已满时，奖励改由邮件送达。", "四、祈福次数不能留到明天。",
                             "五、本活动的解释权归青石镇所有。"})
      text(*all, line, 0, 0, 22, quiet);
  }

  struct Quest : Box {
    const Ref<UIImage> arrow = make<UIImage>("png.comp.arrow");
    const Ref<UILabel> name = text(*this, "", 44, 14, 22);
    Quest() {
      setSize(330, 54);
      uirect = Rect{0, 0, 330, 54};
      put(*this, make<UIImage>("png.comp.card-chosen"), 0, 0, 330, 54)->name = "selectBox";
      setChildIndex(getChildByName("selectBox"), 0);
      arrow->setOffsetX(0.5);
      arrow->setOffsetY(0.5);
      put(*this, arrow, 22, 27, 24, 24);
    }
    void setDataSource(const Value& data) override {
      bool directory = data["isDirectory"].b();
      arrow->setVisible(directory);
      arrow->setRotationZ(data["isOpen"].b() ? 90 : 0);
      name->setText(data["label"].s());
      name->setX(44 + data["x"].d());
      name->setColor(directory ? gold : paper);
    }
  };

  void quests() {
    heading("树", 1010, 36, 330);
    auto tree = make<Tree>();
    tree->setItemRender([] { return make<Quest>(); });
    tree->spaceLeft = 16;
    tree->setScrollBarSkin("png.comp.vscroll");
    put(tree, 1010, 84, 330, 324);
    Value all = Value::list(), parent;
    for (std::string_view name :
         {"*主线", "采集赤芝", "药铺的白芷", "-支线", "*行会", "护送粮车", "修缮山门"}) {
      bool directory = name[0] == '*' || name[0] == '-';
      Value node = Value::object({{"label", directory ? name.substr(1) : name}, {"isDirectory", directory}});
      if (directory) {
        node.set("isOpen", name[0] == '*');
        parent = node;
      } else {
        node.set("nodeParent", parent);
      }
      all.push(node);
    }
    tree->setSource(all);
    tree->list->setSelectedIndex(1);
  }

  void settings() {
    heading("滑块", 40, 510, 470);
    for (int i = 0; i < 2; ++i) {
      double y = 554 + i * 56;
      text(i ? "音效" : "音乐", 40, y + 10);
      auto percent = text("", 450, y + 10, 22, quiet);
      auto slider = put(make<HSlider>("png.comp.slider"), 110, y, 320, 48);
      slider->changeHandler = on(
          percent.get(), [label = percent.get()](double value) { label->setText(Value(value).s() + "%"); });
      slider->setValue(i ? 30 : 65);
    }
    heading("下拉框", 1010, 434, 330);
    combo_ = make<ComboBox>("png.comp.combo", "青石镇一线,青石镇二线,青石镇三线");
    combo_->setLabelSize(22);
    combo_->setSelectedIndex(0);
    put(combo_, 1010, 478, 330, 52);
  }

  Ref<ComboBox> combo_;

 public:
  void setScene(Scene3D* scene) override {
    Sheet::setScene(scene);
    if (scene) combo_->callLater(on<&ComboBox::open>(combo_.get()));
  }
};

const Gallery::Window sheet("0-lists", [] { make<ListSheet>()->show(); });

}  // namespace
