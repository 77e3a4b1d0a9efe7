#include <fmt/format.h>

#include <algorithm>
#include <cctype>
#include <filesystem>
#include <functional>
#include <future>
#include <map>

#include "Art.h"
#include "Command.h"
#include "TownMap.h"
#include "base/Text.h"
#include "format/ATFDecoder.h"
#include "format/Dxt.h"
#include "format/Json.h"
#include "format/XmlNode.h"
#include "platform/Picture.h"

namespace {

constexpr int cellWidth = TownMap::cellWidth, cellHeight = TownMap::cellHeight;

// The same number between 0 and 1 for the same place, whoever builds.
double chance(int x, int y, int what) {
  uint32_t n = uint32_t(x) * 374761393u + uint32_t(y) * 668265263u + uint32_t(what) * 2246822519u;
  n = (n ^ (n >> 13)) * 1274126177u;
  n = (n ^ (n >> 16)) * 2654435761u;
  return (n >> 8) / double(1 << 24);
}

// The ground of each cell: . paving, comma grass, ~ water. Under what stands there it is that of most
// neighbours: rather of those in its row, since most edges run along the rows, and rather of dry ones.
std::vector<std::string> groundOf(const TownMap& map) {
  constexpr std::string_view kinds = ".,~";
  auto ground = map.rows;
  for (std::string& row : ground)
    for (char& cell : row)
      cell = cell == '*' || cell == '^' ? ',' : cell == '=' ? '~' : kinds.find(cell) < 3 ? cell : ' ';
  for (bool isNew = true; isNew;) {
    isNew = false;
    auto before = ground;
    for (int y = 0; y < map.height(); ++y)
      for (int x = 0; x < map.width(); ++x) {
        if (before[size_t(y)][size_t(x)] != ' ') continue;
        int neighbours[kinds.size()] = {};
        for (int row = std::max(y - 1, 0); row <= std::min(y + 1, map.height() - 1); ++row)
          for (int column = std::max(x - 1, 0); column <= std::min(x + 1, map.width() - 1); ++column)
            if (size_t kind = kinds.find(before[size_t(row)][size_t(column)]); kind < kinds.size())
              neighbours[kind] += (row == y ? 3 : 1) * (kinds[kind] == '~' ? 1 : 4);
        auto most = std::ranges::max_element(neighbours);
        if (!*most) continue;
        ground[size_t(y)][size_t(x)] = kinds[size_t(most - neighbours)];
        isNew = true;
      }
  }
  return ground;
}

// The outline of an area of cells, in rounded lines: steps of one cell become slopes. It goes on over the
// edges of the map.
std::string outline(int width, int height, const std::function<bool(int, int)>& belongs) {
  auto inside = [&](int x, int y) {
    return x >= -2 && y >= -2 && x <= width + 1 && y <= height + 1 &&
           belongs(std::clamp(x, 0, width - 1), std::clamp(y, 0, height - 1));
  };
  using Corner = std::pair<int, int>;
  std::multimap<Corner, Corner> edges;  // with the area on their right
  for (int y = -2; y <= height + 1; ++y)
    for (int x = -2; x <= width + 1; ++x) {
      if (!inside(x, y)) continue;
      if (!inside(x, y - 1)) edges.insert({{x, y}, {x + 1, y}});
      if (!inside(x + 1, y)) edges.insert({{x + 1, y}, {x + 1, y + 1}});
      if (!inside(x, y + 1)) edges.insert({{x + 1, y + 1}, {x, y + 1}});
      if (!inside(x - 1, y)) edges.insert({{x, y + 1}, {x, y}});
    }
  std::string path;
  while (!edges.empty()) {
    std::vector<Corner> loop;
    for (auto edge = edges.begin(); edge != edges.end(); edge = edges.find(loop.back())) {
      if (loop.empty()) loop.push_back(edge->first);
      loop.push_back(edge->second);
      edges.erase(edge);
    }
    loop.pop_back();
    auto middle = [&](size_t i) {
      const Corner &a = loop[i % loop.size()], &b = loop[(i + 1) % loop.size()];
      return fmt::format("{} {}", (a.first + b.first) * cellWidth / 2,
                         (a.second + b.second) * cellHeight / 2);
    };
    path += "M" + middle(0);
    for (size_t i = 1; i <= loop.size(); ++i) {
      const Corner& corner = loop[i % loop.size()];
      path += fmt::format("Q{} {} {}", corner.first * cellWidth, corner.second * cellHeight, middle(i));
    }
    path += "Z";
  }
  return path;
}

constexpr double drawn = .86;  // pixels of a map in a unit of the drawings: people are drawn small, too

// A drawing.
struct Piece {
  double x, y;  // its foot
  bool isFlat;  // lies on the ground, below all that stands
};

// Puts the picture of a map together from the drawings in town.svg and world.svg, which also say how the
// kinds of ground look.
class Painting {
 public:
  Painting(const std::string& content, const TownMap& map)
      : map_(map), ground_(groundOf(map)), legend_(readSource(content + "/map/legend.json")) {
    for (const char* family : {"world", "town"}) {
      std::string file = content + "/art/" + family + ".svg", text = readText(file);
      for (const XmlNode& group : expect(readXml(text), file).children) {
        if (group.name != "g" || group.children.size() < 2) continue;
        Piece& piece = pieces_[std::string(group.attribute("id"))];
        piece.isFlat = !group.attribute("data-flat").empty();
        // Where it lies in the file, and the foot in it.
        for (auto* node : {&group, &group.children.back()}) {
          std::string move = replaceAll(node->attribute("transform"), "translate(", "");
          auto numbers = split(std::string_view(move).substr(0, move.find(')')), " ");
          if (numbers.size() == 2) piece.x += toNumber(numbers[0]), piece.y += toNumber(numbers[1]);
        }
      }
    }
    out_ = drawnShapes(content + "/art", {"world", "town"});
    paintGround();
    paintThings();
  }

  Bitmap draw() const {
    int width = map_.width() * cellWidth, height = map_.height() * cellHeight;
    return drawSvg("map",
                   fmt::format(R"(<svg xmlns="http://www.w3.org/2000/svg" width="{0}" height="{1}" )"
                               R"(viewBox="0 0 {0} {1}">{2}</svg>)",
                               width, height, out_),
                   width, height);
  }

 private:
  template <class... Arguments>
  void add(fmt::format_string<Arguments...> text, Arguments&&... arguments) {
    fmt::format_to(std::back_inserter(out_), text, std::forward<Arguments>(arguments)...);
  }

  void add(const std::string& name, double x, double y, double scale = 1, bool mirrored = false) {
    auto piece = pieces_.find(name);
    if (piece == pieces_.end()) throw Failure{"legend.json: no drawing " + name};
    add(R"(<use href="#{}" transform="translate({:.1f} {:.1f}) scale({:.3f} {:.3f}) translate({} {}) "/>)",
        name, x, y, mirrored ? -scale : scale, scale, -piece->second.x, -piece->second.y);
  }

  char groundAt(int x, int y) const { return ground_[size_t(y)][size_t(x)]; }
  std::string area(char kind) const {
    return outline(map_.width(), map_.height(), [&](int x, int y) { return groundAt(x, y) == kind; });
  }

  // Something small that lies about on one kind of ground.
  void scatter(char kind, const std::string& name, double often) {
    for (int y = 0; y < map_.height(); ++y)
      for (int x = 0; x < map_.width(); ++x)
        if (groundAt(x, y) == kind && chance(x, y, 5) < often)
          add(name, (x + chance(x, y, 6)) * cellWidth, (y + chance(x, y, 7)) * cellHeight,
              .6 + .5 * chance(x, y, 8), chance(x, y, 9) < .5);
  }

  // Only shapes: town.svg paints its `ground` with them.
  void paintGround() {
    add(R"(<defs><path id="paving" d="{}"/><path id="water" d="{}"/><g id="meadows">)", area('.'), area('~'));
    // Patches, larger than a cell and nowhere in a row.
    for (int y = 0; y < map_.height(); y += 3)
      for (int x = 0; x < map_.width(); x += 3) {
        double size = 90 + 150 * chance(x, y, 1);
        add(R"(<ellipse cx="{:.0f}" cy="{:.0f}" rx="{:.0f}" ry="{:.0f}" class="meadow-{}"/>)",
            (x + 3 * chance(x, y, 2)) * cellWidth, (y + 3 * chance(x, y, 3)) * cellHeight, size, size * .5,
            int(3 * chance(x, y, 4)) + 1);
      }
    scatter(',', "tuft", .3);
    add(R"(</g><g id="litter">)");
    scatter('.', "fallen-leaves", .1);
    add(R"(</g><g id="lilies">)");
    for (int y = 1; y < map_.height(); ++y)
      for (int x = 0; x < map_.width(); ++x)
        if (groundAt(x, y) == '~' && groundAt(x, y - 1) == '~' && chance(x, y, 13) < .4)
          add(chance(x, y, 14) < .3 ? "lotus" : "ripple", (x + chance(x, y, 15)) * cellWidth,
              (y + chance(x, y, 16)) * cellHeight, .7 + .4 * chance(x, y, 17));
    add(R"(</g><g id="slabs">)");
    // Slabs of many widths, so that no joint meets one of the next row.
    constexpr int slabHeight = 32;
    std::string joints;
    int width = map_.width() * cellWidth;
    for (int row = 0; row * slabHeight < map_.height() * cellHeight; ++row) {
      double x = -70 * chance(0, row, 10);
      for (int slab = 0; x < width; ++slab) {
        double slabWidth = 44 + 44 * chance(slab, row, 11);
        add(R"(<rect x="{:.0f}" y="{}" width="{:.0f}" height="{}" class="slab-{}"/>)", x, row * slabHeight,
            slabWidth, slabHeight, int(7 * chance(slab, row, 12)) + 1);
        x += slabWidth;
        joints += fmt::format("M{:.0f} {}v{}", x, row * slabHeight, slabHeight);
      }
      joints += fmt::format("M0 {}h{}", row * slabHeight, width);
    }
    add(R"(</g><path id="joints" d="{}"/></defs><use href="#ground"/>)", joints);
  }

  void paintThings() {
    struct Thing {
      std::string name;
      double x, y, scale;
      bool mirrored;
    };
    std::vector<Thing> things;
    for (int y = 0; y < map_.height(); ++y)
      for (int x = 0; x < map_.width(); ++x) {
        const Value& name = legend_[std::string(1, map_.at(x, y))];
        double footX = (x + .5) * cellWidth, footY = (y + .5) * cellHeight;
        if (name.isList()) {  // grows wild
          if (chance(x, y, 20) < .5)
            things.push_back({name[size_t(chance(x, y, 21) * double(name.size()))].s(),
                              footX + 50 * chance(x, y, 22) - 25, footY + 30 * chance(x, y, 23) - 15,
                              .8 + .4 * chance(x, y, 24), chance(x, y, 25) < .5});
        } else if (name.isText()) {
          things.push_back({name.s(), footX, footY, 1, false});
        } else if (char cell = map_.at(x, y); std::isalpha(uint8_t(cell)) && cell != 'o') {
          throw Failure{fmt::format("legend.json: no drawing for {}", cell)};
        }
      }
    std::ranges::stable_sort(
        things, {}, [&](const Thing& thing) { return std::pair(!pieces_[thing.name].isFlat, thing.y); });
    for (const Thing& thing : things) add(thing.name, thing.x, thing.y, thing.scale * drawn, thing.mirrored);
    add(R"(<use href="#evening" transform="scale({} {}) "/>)", map_.width() * cellWidth,
        map_.height() * cellHeight);
  }

  const TownMap& map_;
  std::vector<std::string> ground_;
  Value legend_;
  std::map<std::string, Piece> pieces_;
  std::string out_;
};

constexpr int tile = 256;

Bytes texture(const Bitmap& picture) {
  return ATFDecoder::write({ATFDecoder::Kind::dxt1,
                            false,
                            picture.width,
                            picture.height,
                            {encodeDxt(ATFDecoder::Kind::dxt1, picture)}});
}

// The whole map, small: each pixel is the mean of those that it stands for.
Bitmap shrink(const Bitmap& picture, int width, int height) {
  Bitmap small{width, height, Bytes(size_t(width) * size_t(height) * 4)};
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      int left = x * picture.width / width, right = std::max((x + 1) * picture.width / width, left + 1);
      int top = y * picture.height / height, bottom = std::max((y + 1) * picture.height / height, top + 1);
      for (int channel = 0; channel < 4; ++channel) {
        int sum = 0;
        for (int row = top; row < bottom; ++row)
          for (int column = left; column < right; ++column)
            sum += picture.rgba[(size_t(row) * size_t(picture.width) + size_t(column)) * 4 + size_t(channel)];
        small.rgba[(size_t(y) * size_t(width) + size_t(x)) * 4 + size_t(channel)] =
            uint8_t(sum / ((bottom - top) * (right - left)));
      }
    }
  return small;
}

const Command map("map", "CONTENT FILE PNG", "draws a map into a PNG", [](const Arguments& a) {
  writeFile(a[2], encodePng(Painting(a[0], readMap(a[1])).draw()));
});

const Command maps("maps", "CONTENT TARGET FILE ...",
                   "draws the maps and writes their tiles and their small pictures", [](const Arguments& a) {
                     for (size_t i = 2; i < a.size(); ++i) {
                       std::string scene = "s" + std::filesystem::path(a[i]).stem().string();
                       std::string folder = a[1] + "/assets/map_android/";
                       TownMap map = readMap(a[i]);
                       Bitmap picture = Painting(a[0], map).draw();
                       std::vector<std::future<void>> rows;
                       for (int row = 0; row * tile < picture.height; ++row)
                         rows.push_back(std::async(std::launch::async, [&, row] {
                           for (int column = 0; column * tile < picture.width; ++column)
                             writeFile(fmt::format("{}{}/{}_{}_{}.atf", folder, scene, scene, row, column),
                                       texture(cut(picture, column * tile, row * tile, tile, tile)));
                         }));
                       for (auto& row : rows) row.get();
                       writeFile(folder + "android/" + scene + "_s.atf", texture(shrink(picture, 1024, 512)));
                     }
                   });

}  // namespace
