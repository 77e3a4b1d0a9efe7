#pragma once
#include <string>

#include "base/Handler.h"

// Whether anybody sees the web page that the game runs in: else nothing is drawn. Phones have no such page,
// there the app knows whether it is in front.
class VisibilityState : public Counted {
 public:
  // What a build for web pages brings.
  class Page : public Counted {
   public:
    virtual void addCallback(std::string_view name, Handler<> called) = 0;  // for the page's scripts
    // Under which of "webkit", "moz", "ms" and "o" it tells whether it is seen; "": it does not. From now on
    // it calls "onVisibilitychange".
    virtual std::string prefix() = 0;
    virtual bool hidden(const std::string& prefix) = 0;
    // Some browsers draw the game again only when its width changes: by a pixel, and back.
    virtual bool wantsNudge() { return false; }
    virtual void widen(bool byAPixel) {}
  };
  inline static Ref<Page> page;

  VisibilityState();

  bool isSupport = false;
  bool visibility = true;  // means something when that is so

 private:
  void changed();
  void nudge();

  std::string prefix_;
  int nudges_ = 0;
};
