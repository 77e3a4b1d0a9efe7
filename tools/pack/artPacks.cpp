#include <filesystem>

#include "Art.h"
#include "Command.h"
#include "base/Text.h"
#include "format/ATFDecoder.h"
#include "format/Amf3.h"
#include "format/Json.h"
#include "platform/Picture.h"

namespace {

// The drawings are made for a screen of 1280 x 720 units, the interface is laid out on 1440 x 810.
constexpr double interfaceUnits = 1.125;
// Pixels in a unit of the interface: sharp on a screen of 1080 lines, and still small enough for one of 720.
constexpr double density = 4 / 3.;

// What a button looks like when it is pressed, chosen or on, and off, stands below it in one skin.
constexpr const char* second[] = {"-pressed", "-chosen", "-on"};

struct Skin {
  const Drawing* drawing;
  Bitmap picture;
  int states = 0;
};

void append(Bitmap& to, const Bitmap& below) {
  to.rgba.insert(to.rgba.end(), below.rgba.begin(), below.rgba.end());
  to.height += below.height;
}

// An atlas pack of the skins, by their keys.
void writePack(const std::string& file, const std::map<std::string, Skin>& skins) {
  std::vector<const Bitmap*> pictures;
  for (auto& [key, skin] : skins) pictures.push_back(&skin.picture);
  Sheet sheet = arrange(pictures);
  Value pages = Value::object(), images = Value::object();
  for (size_t i = 0; i < sheet.pages.size(); ++i) {
    const Bitmap& page = sheet.pages[i];
    pages.set(std::to_string(i),
              ATFDecoder::write({ATFDecoder::Kind::rgba, false, page.width, page.height, {page.rgba}}));
  }
  size_t index = 0;
  for (auto& [key, skin] : skins) {
    auto [page, x, y] = sheet.places[index++];
    auto units = [](double drawn) { return drawn * interfaceUnits; };
    Value record = Value::object({{"u", std::to_string(page)},
                                  {"x", x / density},
                                  {"y", y / density},
                                  {"w", skin.picture.width / density},
                                  {"h", skin.picture.height / density}});
    const Drawing& d = *skin.drawing;
    if (d.left || d.top)
      record.set("g", Value::list({units(d.left), units(d.top), units(d.right), units(d.bottom)}));
    if (skin.states) record.set("s", skin.states);
    images.set(key, record);
  }
  writeFile(file, writeAmf3(Value::list({pages, images, Value::object({{"density", density}})})));
}

const Command command("art", "CONTENT TARGET", "draws content/art and writes the packs of pictures",
                      [](const Arguments& arguments) {
                        std::string content = arguments[0] + "/", target = arguments[1] + "/";
                        auto art = drawArt(content + "art", interfaceUnits * density);
                        Value options =
                            expect(readJson(readText(content + "art/pictures.json")), "pictures.json");

                        std::map<std::string, Skin> interface, icons;
                        for (auto& [id, drawing] : art) {
                          if (!options["packs"].has(drawing.family)) continue;
                          bool icon = options["packs"][drawing.family].text() == "icons";
                          (icon ? icons : interface)["comp/" + id + ".png"] = {&drawing, drawing.picture};
                          for (const char* suffix : second) {
                            auto pressed = art.find(id + suffix);
                            if (pressed == art.end()) continue;
                            Skin stacked{&drawing, drawing.picture, 2};
                            append(stacked.picture, pressed->second.picture);
                            auto off = art.find(id + "-off");
                            // button-main is off as button is.
                            if (off == art.end()) off = art.find(id.substr(0, id.rfind('-')) + "-off");
                            if (off != art.end() && off->second.picture.height == drawing.picture.height)
                              append(stacked.picture, off->second.picture), ++stacked.states;
                            interface["states/" + id + ".png"] = std::move(stacked);
                          }
                        }
                        // The ten digits of a kind, one below the other.
                        for (auto& [id, zero] : art) {
                          if (!id.ends_with("-0")) continue;
                          std::string kind = id.substr(0, id.size() - 2);
                          Skin digits{&zero, zero.picture};
                          for (int i = 1; i < 10; ++i)
                            append(digits.picture, art.at(kind + "-" + std::to_string(i)).picture);
                          interface["digits/" + kind + ".png"] = std::move(digits);
                        }
                        // Pictures under the names that the game asks for.
                        for (auto [name, id] : options["names"].items()) {
                          auto found = interface.find(id.s() + ".png");
                          if (found == interface.end()) throw Failure{"pictures.json: no picture " + id.s()};
                          interface[std::string(name) + ".png"] = found->second;
                        }
                        writePack(target + "pw1000000004/ui_android.dat", interface);
                        writePack(target + "assets/icon/tool/ui_android.dat", icons);

                        // Those that stand alone, in their own size.
                        std::map<std::pair<std::string, double>, std::map<std::string, Drawing>> scaled;
                        for (auto [file, what] : options["files"].items()) {
                          auto found = art.find(what["id"].s());
                          if (found == art.end())
                            throw Failure{"pictures.json: no picture " + what["id"].s()};
                          double scale = what["scale"].d();
                          auto& family = scaled[{found->second.family, scale}];
                          if (family.empty()) family = drawArt(content + "art", scale, found->second.family);
                          writeFile(target + std::string(file), encodePng(family[found->first].picture));
                        }
                      });

}  // namespace
