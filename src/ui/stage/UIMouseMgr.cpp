#include "ui/stage/UIMouseMgr.h"

#include <algorithm>
#include <cmath>

#include "platform/TouchTime.h"
#include "ui/Dialog.h"
#include "ui/List.h"
#include "ui/Place.h"
#include "ui/UIImage.h"
#include "ui/stage/App.h"

namespace {
constexpr int64_t doubleTapTime = 300;
int64_t answered = 0;  // when all that the last tap led to was done
// Touches that follow each other faster than this, and nearer, are for the same thing.
constexpr int64_t quick = 400;
constexpr double near = 48;
// So long nobody has seen what has come, and so long whoever taps on and on needs to stop.
constexpr int64_t unseen = 200, unread = 800;

// The component and those that it lies in, from the bottom up. Held, because a handler may take any of them
// down.
using Line = std::vector<Ref<UIBase3D>>;
Line line(Node3D* node) {
  Line all;
  for (; node; node = node->parent())
    if (auto component = dynamic_cast<UIBase3D*>(node)) all.emplace_back(component);
  return all;
}

Line without(Line all, Node3D* node) {  // those that `node` does not lie in
  std::erase_if(all, [&](const Ref<UIBase3D>& component) { return Place::within(node, component); });
  return all;
}

void send(const Line& line, PointerEvent event, PointerEvent::Kind kind) {
  event.kind = kind;
  for (const Ref<UIBase3D>& component : line) component->pointer(event);
}

bool isSeen(const Node3D* node) {
  if (!node || !node->scene()) return false;
  while (node && node->visible()) node = node->parent();
  return !node;
}
bool liesAt(const UIBase3D* component, Point place) {
  if (!isSeen(component)) return false;
  place = component->globalToLocal(place);
  return component->hits(place) || component->reaches(place);
}
// Seen, and not off.
bool answersTaps(const UIBase3D* component) {
  if (!isSeen(component) || !component->mouseEnabled) return false;
  const Node3D* above = component->parent();
  while (above && above->mouseChildren) above = above->parent();
  return !above;
}
const Dialog* windowOf(const Node3D* node) {
  while (node && !dynamic_cast<const Dialog*>(node)) node = node->parent();
  return static_cast<const Dialog*>(node);
}

const List* listOf(const Node3D* node) {
  while (node && !dynamic_cast<const List*>(node)) node = node->parent();
  return static_cast<const List*>(node);
}

// It stands over all else: a window, or a box above them.
bool covers(const UIBase3D* component) {
  return dynamic_cast<const Dialog*>(component) || component->parent() == App::main.get();
}

// Whether the place, in the node's own units, is one where something of it can be.
bool enter(const Node3D& node, Point& point) {
  if (!node.visible()) return false;
  point = Place::into(node, point);
  return !node.scrollRect || node.scrollRect->contains(point);
}

// Whether something is there that is off, perhaps only until the server has answered its last tap. Whoever
// taps it does not mean the world behind it.
bool isOff(const Node3D& node, Point point, bool within = false) {
  if (!enter(node, point)) return false;
  auto component = dynamic_cast<const UIBase3D*>(&node);
  const bool off = within || (component && component->disabled());
  if (off && component && component->hits(point)) return true;
  return (off || node.mouseChildren) && std::ranges::any_of(node.children(), [&](const Ref<Node3D>& child) {
           return isOff(*child, point, off);
         });
}
bool isOffAt(Point point) {  // the wrapper's own place only fits the interface to the screen
  const Node3D* root = UI3D::wrapperRoot;
  return root && std::ranges::any_of(root->children(),
                                     [&](const Ref<Node3D>& child) { return isOff(*child, point); });
}
}  // namespace

bool UIMouseMgr::isDown(int touch) const {
  return std::ranges::any_of(touches_, [=](const Touch& its) { return its.id == touch; });
}

Point UIMouseMgr::place(int touch) const {
  auto found = std::ranges::find(touches_, touch, &Touch::id);
  return found == touches_.end() ? place() : found->place;
}

UIMouseMgr::Touch* UIMouseMgr::find(int touch) {
  auto found =
      std::find_if(touches_.begin(), touches_.end(), [&](const Touch& its) { return its.id == touch; });
  return found == touches_.end() ? nullptr : &*found;
}

PointerEvent UIMouseMgr::at(PointerEvent::Kind kind, int touch, double screenX, double screenY) {
  last_ = {kind, touch, screenX / StageObj::scaleX, screenY / StageObj::scaleY, screenX, screenY};
  last_.hit = hitTest(last_.x, last_.y);
  target_ = last_.hit;
  PointerEvent event = last_;
  last_.hit = nullptr;  // only good while the event runs
  return event;
}

// Tells what the finger has left and what it has come over.
void UIMouseMgr::hover(Touch& touch, PointerEvent event) {
  Ref<UIBase3D> before = touch.over.get(), now = event.hit;
  touch.over = now;
  if (before == now) return;
  send(without(line(before), now), event, PointerEvent::out);
  send(without(line(now), before), event, PointerEvent::over);
}

void UIMouseMgr::begin(int touch, double screenX, double screenY) {
  cancel(touch);  // its end got lost
  const Point finger{screenX / StageObj::scaleX, screenY / StageObj::scaleY};
  const auto isNear = [&](Point there) { return std::hypot(finger.x - there.x, finger.y - there.y) < near; };
  const int64_t now = TouchTime::now();
  if (now - lastTouchTime_ > quick || !isNear(lastTouchPlace_)) series_ = now;
  lastTouchTime_ = now, lastTouchPlace_ = finger;
  // The second of two quick taps is not for what lay below a window or a button that the first one took away,
  // or that slides away, nor for a window that has come over it.
  const Point there = lastTapPlace_;
  const bool again = lastTapTime_ && now > lastTapTime_ && now <= answered + quick && isNear(there);
  if (again) {
    const Ref<UIBase3D> before = lastTap_.get();
    const UIBase3D* lies = hitTest(there.x, there.y);
    const bool isNext = listOf(lies) && listOf(lies) == listOf(before);  // the row after it, see changed()
    const bool isThere = before && (isNext || Place::within(lies, before) || liesAt(before, there));
    if (!isThere || windowOf(lies) != windowOf(before)) return;
  }
  PointerEvent event = at(PointerEvent::down, touch, screenX, screenY);
  const bool inWorld = !event.hit && !isOffAt(place());
  touches_.push_back(
      {touch, event.hit, nullptr, nullptr, false, inWorld, place(), place(), isNew(event.hit)});
  Line under = line(event.hit);
  hover(touches_.back(), event);
  send(under, event, PointerEvent::down);
  // Who has claimed it at once has it alone, too: the others heard of it later than of the claim.
  if (Touch* its = find(touch); its && its->claimed) {
    std::erase(under, Ref<UIBase3D>(its->owner.get()));
    send(under, event, PointerEvent::out);
  }
  stage.SendEvent(GLTouchEvent::TOUCH_BEGIN, event);
  if (inWorld) App::stage.SendEvent(GLTouchEvent::TOUCH_BEGIN, event);
}

void UIMouseMgr::move(int touch, double screenX, double screenY) {
  PointerEvent event = at(PointerEvent::move, touch, screenX, screenY);
  Touch* its = find(touch);
  if (!its) return;  // a mouse that hovers
  its->place = place();
  bool inWorld = its->world;
  if (its->claimed) {
    if (Ref<UIBase3D> owner = its->owner.get()) owner->pointer(event);
  } else if (!inWorld) {
    Line under = line(event.hit);
    hover(*its, event);
    send(under, event, PointerEvent::move);
  }
  stage.SendEvent(GLTouchEvent::TOUCH_MOVE, event);
  if (inWorld) App::stage.SendEvent(GLTouchEvent::TOUCH_MOVE, event);
}

void UIMouseMgr::end(int touch, double screenX, double screenY) {
  PointerEvent event = at(PointerEvent::up, touch, screenX, screenY);
  Touch* found = find(touch);
  if (!found) return;
  Touch its = *found;
  touches_.erase(touches_.begin() + (found - touches_.data()));

  Line tapped;
  if (its.claimed) {
    if (Ref<UIBase3D> owner = its.owner.get()) owner->pointer(event);
  } else if (!its.world) {
    Line pressed = line(its.down), under = line(event.hit), over = line(its.over);
    // The tap is for the deepest component that was both pressed and released, and for those it lies in. What
    // has slid away below a finger that kept still is what it was for, too; what was covered is not.
    const bool still = std::hypot(event.x - its.from.x, event.y - its.from.y) < dragStart;
    const bool meant =
        !its.strays && still && answersTaps(its.down.get()) && !liesAt(its.down.get(), place());
    for (const Ref<UIBase3D>& component : pressed)
      if (meant || Place::within(event.hit, component)) tapped.push_back(component);
    send(pressed, event, PointerEvent::up);
    send(without(under, its.down), event, PointerEvent::up);
    send(over, event, PointerEvent::out);
    if (meant) event.hit = tapped.front();
    if (!its.strays) tap(tapped, event);
  }
  bool missed = its.world && !event.hit;
  stage.SendEvent(GLTouchEvent::TOUCH_END, event);
  if (its.world) App::stage.SendEvent(GLTouchEvent::TOUCH_END, event);
  event.kind = PointerEvent::tap;
  if (!tapped.empty() || missed) stage.SendEvent(GLTouchEvent::TOUCH_TAB, event);
  if (missed) App::stage.SendEvent(GLTouchEvent::TOUCH_TAB, event);
}

void UIMouseMgr::tap(const Line& tapped, const PointerEvent& event) {
  if (tapped.empty()) return;
  const int64_t now = TouchTime::now();
  const bool again = !doubled_ && lastTap_ == tapped.front() && now - lastTapTime_ <= doubleTapTime;
  doubled_ = again;
  lastTap_ = tapped.front();
  lastTapTime_ = now;
  lastTapPlace_ = {event.x, event.y};
  tapping_ = true;
  send(tapped, event, PointerEvent::tap);
  if (again) send(tapped, event, PointerEvent::doubleTap);
  answered = Clock::now();
  tapping_ = false;
}

void UIMouseMgr::changed(UIBase3D& what, bool moved) {
  if (tapping_) return;
  for (Touch& its : touches_)
    if (!moved && Place::within(its.down.get(), &what)) its.strays = true;
  const int64_t now = Clock::now();
  std::erase_if(news_, [&](const News& one) { return one.what == &what || one.since < now - unread; });
  news_.push_back({&what, now});
}

bool UIMouseMgr::isNew(const UIBase3D* component) const {
  return std::ranges::any_of(news_, [&](const News& one) {
    const int64_t since = TouchTime::now() - one.since;
    if (!since || std::abs(since) > unread || !one.what || !Place::within(component, one.what.get()))
      return false;
    return since <= unseen || (series_ < one.since && covers(one.what));
  });
}

void UIMouseMgr::cancel(int touch) {
  Touch* found = find(touch);
  if (!found) return;
  Touch its = *found;
  touches_.erase(touches_.begin() + (found - touches_.data()));
  PointerEvent event = last_;
  event.touch = touch;
  event.kind = PointerEvent::up;
  if (its.claimed) {
    if (Ref<UIBase3D> owner = its.owner.get()) owner->pointer(event);
  } else {
    send(line(its.down), event, PointerEvent::up);
    send(line(its.over), event, PointerEvent::out);
  }
  stage.SendEvent(GLTouchEvent::TOUCH_END, event);
  if (its.world) App::stage.SendEvent(GLTouchEvent::TOUCH_END, event);
}

bool UIMouseMgr::claim(int touch, UIBase3D* component) {
  Touch* its = find(touch);
  if (!its || its->claimed) return false;
  its->claimed = true;
  its->owner = component;
  PointerEvent event = last_;
  event.touch = touch;
  Line others = line(std::exchange(its->over, nullptr));
  std::erase(others, Ref<UIBase3D>(component));
  send(others, event, PointerEvent::out);
  return true;
}

namespace {
bool hit(Node3D& node, Point point, bool near = false) {
  auto component = dynamic_cast<UIBase3D*>(&node);
  return component && component->mouseEnabled &&
         (component->hits(point) || (near && component->reaches(point)));
}

UIBase3D* topMost(Node3D& node, Point point, bool near) {
  if (!enter(node, point)) return nullptr;
  if (node.mouseChildren)
    for (int i = node.numChildren(); i-- > 0;)
      if (UIBase3D* found = topMost(*node.getChildAt(i), point, near)) return found;
  return hit(node, point, near) ? static_cast<UIBase3D*>(&node) : nullptr;
}

void all(Node3D& node, Point point, std::vector<Node3D*>& found) {
  if (!enter(node, point)) return;
  if (node.mouseChildren)
    for (int i = node.numChildren(); i-- > 0;) all(*node.getChildAt(i), point, found);
  if (hit(node, point))
    for (Node3D* parent = &node; parent; parent = parent->parent()) found.push_back(parent);
}
}  // namespace

namespace {
// Something is to be tapped here, beside the other component: more than the ground that it lies on.
bool answers(UIBase3D* found, UIBase3D* other) {
  if (found && found != other && !dynamic_cast<UIImage*>(found) && !Place::within(other, found)) return true;
  for (Node3D* node = found; node && !Place::within(other, node); node = node->parent())
    if (auto component = dynamic_cast<UIBase3D*>(node); component && component->clickHandler) return true;
  return false;
}
}  // namespace

// The wrapper's own place only fits the interface to the screen; below it everything is in UI units.
UIBase3D* UIMouseMgr::hitTest(double x, double y) const {
  Node3D* root = UI3D::wrapperRoot;
  auto find = [&](bool near) -> UIBase3D* {
    for (int i = root ? root->numChildren() : 0; i-- > 0;)
      if (UIBase3D* found = topMost(*root->getChildAt(i), {x, y}, near)) return found;
    return nullptr;
  };
  // Small things reach further than they are seen, but not into what is seen there.
  UIBase3D *seen = find(false), *meant = find(true);
  return answers(seen, meant) ? seen : meant;
}

std::vector<Node3D*> UIMouseMgr::getObjectsUnderPoint() const {
  Node3D* root = UI3D::wrapperRoot;
  std::vector<Node3D*> found;
  for (int i = root ? root->numChildren() : 0; i-- > 0;) all(*root->getChildAt(i), place(), found);
  return found;
}
