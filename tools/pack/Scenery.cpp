#include "Scenery.h"

#include <fmt/format.h>

#include <algorithm>
#include <cctype>
#include <cmath>

#include "Art.h"
#include "Command.h"
#include "base/Text.h"
#include "format/Json.h"
#include "format/XmlNode.h"

namespace {
constexpr double drawn = .86;    // pixels of a map in a unit of the drawings: people are drawn small, too
constexpr double coarse = .125;  // pixels of a mask in a unit of the drawings
constexpr auto families = {"world", "town", "land"};

std::pair<double, double> moved(const XmlNode& node) {
  std::string move = replaceAll(node.attribute("transform"), "translate(", "");
  auto numbers = split(std::string_view(move).substr(0, move.find(')')), " ");
  if (numbers.size() != 2) return {};
  return {toNumber(numbers[0]), toNumber(numbers[1])};
}
}  // namespace

double chance(int x, int y, int what) {
  uint32_t n = uint32_t(x) * 374761393u + uint32_t(y) * 668265263u + uint32_t(what) * 2246822519u;
  n = (n ^ (n >> 13)) * 1274126177u;
  n = (n ^ (n >> 16)) * 2654435761u;
  return (n >> 8) / double(1 << 24);
}

Scenery::Scenery(const std::string& content)
    : shapes_(drawnShapes(content + "/art", families)), legend_(readSource(content + "/map/legend.json")) {
  for (const char* family : families) {
    std::string file = content + "/art/" + family + ".svg", text = readText(file);
    for (const XmlNode& group : expect(readXml(text), file).children) {
      if (group.name != "g" || group.children.size() < 2) continue;
      const XmlNode& picture = group.children[0];
      auto [left, top] = moved(group);
      auto [x, y] = moved(group.children.back());
      auto size = [&](const char* name) {
        double value = toNumber(picture.attribute(name));
        return std::isnan(value) ? 0 : value;
      };
      pieces_[std::string(group.attribute("id"))] = {
          left + x, top + y, -x, -y, size("width"), size("height"), !group.attribute("data-flat").empty()};
    }
  }
}

const Scenery::Piece& Scenery::piece(const std::string& name) const {
  auto found = pieces_.find(name);
  if (found == pieces_.end()) throw Failure{"legend.json: no drawing " + name};
  return found->second;
}

const Value& Scenery::legend(const TownMap& map, std::string_view key) const {
  const Value& own = legend_[map.name];
  return own.has(key) ? own[key] : legend_[key];
}

std::vector<Scenery::Thing> Scenery::things(const TownMap& map) const {
  std::vector<Thing> all;
  for (int y = 0; y < map.height(); ++y)
    for (int x = 0; x < map.width(); ++x) {
      char cell = map.at(x, y);
      const Value& name = legend(map, {&cell, 1});
      Thing thing{name.s(), (x + .5) * map.cellWidth, (y + .5) * map.cellHeight, drawn, false};
      bool isLetter = std::isalpha(uint8_t(cell));
      if (name.isList()) {  // it grows, each one a little different
        if (!name.size() || (!isLetter && chance(x, y, 20) > .5)) continue;
        thing.name = name[size_t(chance(x, y, 21) * double(name.size()))].s();
        thing.scale *= .85 + .35 * chance(x, y, 24);
        thing.mirrored = chance(x, y, 25) < .5;
        if (!isLetter) thing.x += 50 * chance(x, y, 22) - 25, thing.y += 30 * chance(x, y, 23) - 15;
      } else if (!name.isText()) {
        if (isLetter) throw Failure{fmt::format("legend.json: no drawing for {} in {}", cell, map.name)};
        continue;
      }
      piece(thing.name);
      all.push_back(thing);
    }
  std::ranges::stable_sort(all, {},
                           [&](const Thing& thing) { return std::pair(!piece(thing.name).isFlat, thing.y); });
  return all;
}

void Scenery::drawMasks() {
  if (!masks_.empty()) return;
  double width = 0, height = 0;
  std::string row;
  std::vector<std::pair<const std::string*, int>> places;
  for (auto& [name, piece] : pieces_) {
    if (piece.isFlat || !(piece.width > 0)) continue;
    places.emplace_back(&name, int(width));
    row += fmt::format(R"(<use href="#{}" transform="scale({}) translate({} {}) "/>)", name, coarse,
                       int(width) / coarse - piece.x - piece.left, -piece.y - piece.top);
    width += std::ceil(piece.width * coarse) + 1;
    height = std::max(height, std::ceil(piece.height * coarse));
  }
  if (places.empty()) return;
  Bitmap sheet = drawSvg("masks",
                         fmt::format(R"(<svg xmlns="http://www.w3.org/2000/svg" width="{0}" height="{1}" )"
                                     R"(viewBox="0 0 {0} {1}">{2}{3}</svg>)",
                                     width, height, shapes_, row),
                         int(width), int(height));
  for (auto [name, left] : places) {
    const Piece& piece = pieces_[*name];
    Mask& mask = masks_[*name];
    mask = {int(std::ceil(piece.width * coarse)), int(std::ceil(piece.height * coarse)), {}};
    constexpr int solid = 150;  // light and shadows are less
    for (int y = 0; y < mask.height; ++y)
      for (int x = 0; x < mask.width; ++x)
        mask.full.push_back(sheet.rgba[size_t(y * sheet.width + left + x) * 4 + 3] > solid);
  }
}

bool Scenery::covers(const Thing& thing, double x, double y) const {
  const Piece& piece = pieces_.at(thing.name);
  double fromFoot = (x - thing.x) / thing.scale * (thing.mirrored ? -1 : 1);
  int column = int(std::floor((fromFoot - piece.left) * coarse));
  int row = int(std::floor(((y - thing.y) / thing.scale - piece.top) * coarse));
  const Mask& mask = masks_.at(thing.name);
  return column >= 0 && row >= 0 && column < mask.width && row < mask.height &&
         mask.full[size_t(row * mask.width + column)];
}

std::vector<bool> Scenery::hidden(const TownMap& map) {
  drawMasks();
  std::vector<Thing> standing = things(map);
  std::erase_if(standing, [&](const Thing& thing) { return !masks_.contains(thing.name); });
  std::vector<bool> all;
  for (int y = 0; y < map.height(); ++y)
    for (int x = 0; x < map.width(); ++x) {
      double footX = (x + .5) * map.cellWidth, footY = (y + .5) * map.cellHeight;
      int samples = 0, covered = 0;
      for (double aside : {-12., 0., 12.})
        for (double up = 8; up < 72; up += 14) {
          ++samples;
          covered += std::ranges::any_of(standing, [&](const Thing& thing) {
            return thing.y > footY + 1 && std::abs(thing.x - footX) < 400 &&
                   covers(thing, footX + aside, footY - up);
          });
        }
      all.push_back(isFree(map.at(x, y)) && 2 * covered > samples);
    }
  return all;
}
