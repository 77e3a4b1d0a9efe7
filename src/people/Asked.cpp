#include "people/Asked.h"

#include <deque>

#include "base/Clock.h"
#include "game/Feature.h"
#include "game/GlobalVar.h"
#include "game/MessageAlert.h"
#include "ui/stage/App.h"

namespace {
struct Waiting {
  Asked::Question question;
  int64_t until;
  bool over() const { return Clock::now() >= until || (question.holds && !question.holds()); }
};
std::deque<Waiting>& waiting = GlobalVar::fresh<std::deque<Waiting>>();  // the first one is in the box

class Asker : public HuiMangestAlert {
 public:
  static Asker& only() {
    static const Ref<Asker> box = make<Asker>();
    return *box;
  }
  Asker() {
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
    if (isPopup() || MessageAlert::Instance().isPopup() || HuiMangestAlert::Instance().isPopup()) return;
    const Asked::Question& first = waiting.front().question;
    alertText(first.text, {}, {}, first.yesLabel, first.noLabel);
  }
  void want() {
    wanted_ = true;
    next();
  }

  static constexpr int notice = 201;  // the server's are below

 private:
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
}  // namespace

void Asked::ask(Question question) {
  int64_t until = Clock::now() + question.seconds * int64_t(1000);
  waiting.push_back({std::move(question), until});
  App::timer.doLoop(1000, on<&Asker::next>(&Asker::only()));
  Asker::only().next();
}
