#pragma once
#include <optional>
#include <string>
#include <vector>

#include "base/Field.h"
#include "base/Geometry.h"
#include "base/Handler.h"

struct ToolFlyVo {
  std::string target;  // the skin of a picture
  std::optional<Point> startPoint, EndPoint;
  bool big = false;

  static constexpr auto fields() {
    return fieldsOf<&ToolFlyVo::target, &ToolFlyVo::startPoint, &ToolFlyVo::EndPoint, &ToolFlyVo::big>();
  }
};

// Things that fly to where they belong, above all windows and one after the other.
//   ToolFlyUtlis::flyArr({{"png.comp.potion", slot->localToGlobal({}), bag->localToGlobal({})}});
namespace ToolFlyUtlis {
void flyArr(const std::vector<ToolFlyVo>& things, Handler<> arrived = {});  // told for each
}
