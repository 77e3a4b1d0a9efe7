#include "people/Asked.h"

#include <deque>

#include "base/Clock.h"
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
    if (waiting.empty()) return App::timer.clearTimer(on<&Asker::next>(this));
    if (isPopup() || MessageAlert::Instance().isPopup() || HuiMangestAlert::Instance().isPopup()) return;
    const Asked::Question& first = waiting.front().question;
    alertText(first.text, {}, {}, first.yesLabel, first.noLabel);
  }

 private:
  void answer(bool yes) {
    if (waiting.empty()) return;
    Asked::Question question = std::move(waiting.front().question);
    waiting.pop_front();
    (yes ? question.yes : question.no)();
  }
};
}  // namespace

void Asked::ask(Question question) {
  int64_t until = Clock::now() + question.seconds * int64_t(1000);
  waiting.push_back({std::move(question), until});
  App::timer.doLoop(1000, on<&Asker::next>(&Asker::only()));
  Asker::only().next();
}
