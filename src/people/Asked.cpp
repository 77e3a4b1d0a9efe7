#include "people/Asked.h"

#include <deque>

#include "base/Clock.h"
#include "data/text/ErrorUtil.h"
#include "game/Feature.h"
#include "game/GlobalVar.h"
#include "game/MessageAlert.h"
#include "layout/askedUI.h"
#include "ui/gallery/Gallery.h"
#include "ui/stage/App.h"

namespace {
struct Waiting {
  Asked::Question question;
  int64_t until;
  bool over() const { return Clock::now() >= until || (question.holds && !question.holds()); }
};
std::deque<Waiting>& waiting = GlobalVar::fresh<std::deque<Waiting>>();  // the first one is in the box

class Asker : public askedUI {
 public:
  static Asker& only() {
    static const Ref<Asker> box = make<Asker>();
    return *box;
  }
  Asker() {
    holdsPage = true;
    but_1->clickHandler = on(this, [this] { close(OK); });
    but_2->clickHandler = on(this, [this] { close(NO); });
    closeHandler = on(this, [this](const std::string& how) { answer(how == OK); });
  }

  void next() {
    while (!waiting.empty() && waiting.front().over()) isPopup() ? close() : answer(false);
    if (waiting.empty()) {
      SendEvent(EventControl::guanzhutishi, notice);
      return App::timer.clearTimer(on<&Asker::next>(this));
    }
    if (!wanted_ && Asked::isFighting && Asked::isFighting()) return stepBack();
    SendEvent(EventControl::guanzhutishi, notice);
    if (isPopup()) return showPatience();
    if (MessageAlert::Instance().isPopup() || HuiMangestAlert::Instance().isPopup()) return;
    const Asked::Question& first = waiting.front().question;
    constexpr int yes = 10063, no = 10064;
    wenzi->setText(first.text);
    but_1->setLabel(first.yesLabel.empty() ? ErrorUtil::get(yes) : first.yesLabel);
    but_2->setLabel(first.noLabel.empty() ? ErrorUtil::get(no) : first.noLabel);
    showPatience();
    show(false);
  }
  void place() override {
    constexpr double top = 66;
    askedUI::place();
    setY(top);
  }
  void want() {
    wanted_ = true;
    next();
  }

  static constexpr int notice = 201;  // the server's are below

 private:
  void showPatience() {
    const Waiting& first = waiting.front();
    patience->setValue(double(first.until - Clock::now()) / 1000 / first.question.seconds);
  }
  void stepBack() {
    stepsBack_ = true;
    if (isPopup()) close();
    stepsBack_ = false;
    SendEvent(EventControl::zhutishi, notice, Value());
  }
  void answer(bool yes) {
    if (waiting.empty() || stepsBack_) return;
    wanted_ = false;
    Asked::Question question = std::move(waiting.front().question);
    waiting.pop_front();
    (yes ? question.yes : question.no)();
  }

  bool wanted_ = false;  // he looks at it although he fights
  bool stepsBack_ = false;
};

const Feature feature = Feature().notice({.type = Asker::notice,
                                          .skin = "png.states.round-user",
                                          .tapped = [](const Value&) { Asker::only().want(); },
                                          .stays = true});

const Gallery::Window sample("asked", [] {
  Asked::ask({.text = "<font color='#f6cf7c'>慕容惊鸿问剑归远</font> 邀请你组队",
              .yesLabel = "同意",
              .noLabel = "拒绝"});
});
}  // namespace

void Asked::ask(Question question) {
  int64_t until = Clock::now() + question.seconds * int64_t(1000);
  waiting.push_back({std::move(question), until});
  App::timer.doLoop(1000, on<&Asker::next>(&Asker::only()));
  Asker::only().next();
}
