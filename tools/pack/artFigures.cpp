#include <algorithm>

#include "Art.h"
#include "Command.h"
#include "format/ATFDecoder.h"
#include "format/Json.h"
#include "format/ReadObj.h"

namespace {

constexpr int frames = 8;
// Pixels in a unit of the interface. A figure with all its frames fits on a page of 2048 x 1024.
constexpr double density = 1.2;
// Units of the interface in a unit of the drawing.
constexpr double enlarged = 2.8;

// The part of a picture that is not empty.
struct Part {
  int x, y;
  Bitmap picture;
};
Part trim(const Bitmap& whole) {
  int left = whole.width, top = whole.height, right = 0, bottom = 0;
  for (int y = 0; y < whole.height; ++y)
    for (int x = 0; x < whole.width; ++x) {
      if (!whole.rgba[(size_t(y) * size_t(whole.width) + size_t(x)) * 4 + 3]) continue;
      left = std::min(left, x), right = std::max(right, x + 1);
      top = std::min(top, y), bottom = std::max(bottom, y + 1);
    }
  return {left, top, cut(whole, left, top, right - left, bottom - top)};
}

const Command figures(
    "figures", "CONTENT TARGET", "draws the moving figures and writes a file of frames for each",
    [](const Arguments& arguments) {
      Value options = expect(readJson(readText(arguments[0] + "/art/pictures.json")), "pictures.json");
      std::vector<std::map<std::string, Drawing>> moments;
      for (int i = 0; i < frames; ++i)
        moments.push_back(drawArt(arguments[0] + "/art", enlarged * density, "role", double(i) / frames));
      for (auto [file, id] : options["figures"].items()) {
        std::vector<Part> parts;
        std::vector<const Bitmap*> pictures;
        for (auto& moment : moments) {
          if (!moment.contains(id.s())) throw Failure{"pictures.json: no figure " + id.s()};
          parts.push_back(trim(moment[id.s()].picture));
        }
        for (const Part& part : parts) pictures.push_back(&part.picture);
        Sheet sheet = arrange(pictures);
        if (sheet.pages.size() > 1) throw Failure{id.s() + " does not fit on a page"};
        const Bitmap &page = sheet.pages[0], &canvas = moments[0][id.s()].picture;
        Value list = Value::list();
        for (size_t i = 0; i < parts.size(); ++i)
          list.push(Value::object({{"n", "0" + std::to_string(i)},  // one direction, and the frame's number
                                   {"x", sheet.places[i].x},
                                   {"y", sheet.places[i].y},
                                   {"w", parts[i].picture.width},
                                   {"h", parts[i].picture.height},
                                   {"fx", parts[i].x},
                                   {"fy", parts[i].y}}));
        Value info = Value::object(
            {{"t", 2},
             {"w", canvas.width},
             {"h", canvas.height},
             {"tw", page.width},
             {"th", page.height},
             {"density", density},
             {"tex",
              ATFDecoder::write({ATFDecoder::Kind::rgba, false, page.width, page.height, {page.rgba}})}});
        writeFile(arguments[1] + "/" + std::string(file),
                  ReadObj::writeOBJ(Value::object({{"info", info}, {"ts", list}})));
      }
    });

}  // namespace
