#include <set>

#include "Art.h"
#include "Command.h"
#include "base/Text.h"
#include "format/ATFDecoder.h"
#include "format/Amf3.h"
#include "format/Dxt.h"
#include "format/Json.h"
#include "platform/Picture.h"

namespace {

// The drawings are made for a screen of 1280 x 720 units, the interface is laid out on 1440 x 810.
constexpr double interfaceUnits = 1.125;
// Pixels in a unit of the interface: sharp on a screen of 1080 lines, and still small enough for one of 720.
constexpr double density = 4 / 3.;

// What a button looks like when it is pressed, chosen or on, and then when it is off.
constexpr const char* second[] = {"-pressed", "-chosen", "-on"};
constexpr const char* third = "-off";

using Art = std::map<std::string, Drawing>;

// Drawings that lie below each other in the atlas: one, the states of a button, or ten digits.
struct Skin {
  std::vector<Art::const_iterator> parts;
  std::string key;  // of all of them together
  Bitmap picture;
};

std::vector<Skin> skins(const Art& art, const Value& packs, const std::string& pack) {
  std::vector<Skin> all;
  std::set<std::string> stacked;
  auto belongs = [&](auto& entry) { return packs[entry.second.family].text() == pack; };
  for (auto first = art.begin(); first != art.end(); ++first) {
    if (!belongs(*first)) continue;
    const auto& [id, drawing] = *first;
    Skin skin{{first}, "states/" + id, {}};
    auto add = [&, &size = drawing](const std::string& next) {
      auto found = art.find(next);  // one of another size is a frame around it
      if (found != art.end() && found->second.width == size.width && found->second.height == size.height)
        skin.parts.push_back(found);
    };
    if (id.ends_with("-0")) {
      std::string kind = id.substr(0, id.size() - 2);
      skin.key = "digits/" + kind;
      for (char digit = '1'; digit <= '9'; ++digit) add(kind + "-" + digit);
    } else {
      for (const char* suffix : second) add(id + suffix);
      if (skin.parts.size() > 1) add(id + third);
    }
    if (skin.parts.size() == 1) continue;
    for (auto part : skin.parts) stacked.insert(part->first);
    all.push_back(std::move(skin));
  }
  for (auto drawing = art.begin(); drawing != art.end(); ++drawing)
    if (belongs(*drawing) && !stacked.contains(drawing->first)) all.push_back({{drawing}, {}, {}});
  for (Skin& skin : all)
    for (auto part : skin.parts) {
      const Bitmap& next = part->second.picture;
      skin.picture.width = next.width;
      skin.picture.height += next.height;
      skin.picture.rgba.insert(skin.picture.rgba.end(), next.rgba.begin(), next.rgba.end());
    }
  return all;
}

// A skill's drawing bears its id; the same is shown for what it breaks through to.
std::vector<std::string> namesOf(const Art::value_type& drawing) {
  const std::string& id = drawing.first;
  std::vector<std::string> names{"comp/" + id};
  if (drawing.second.family == "skill" && isdigit(uint8_t(id[0])))
    for (const std::string& skill : {id, std::to_string(std::stoi(id) + 100)})
      names.push_back("skill/" + skill + "_2");
  return names;
}

// An atlas pack: comp/ID.png for each drawing, states/ID.png for those with several states, and other names
// of them.
void writePack(const std::string& file, const std::vector<Skin>& skins, const Value& names) {
  std::vector<const Bitmap*> pictures;
  for (const Skin& skin : skins) pictures.push_back(&skin.picture);
  Sheet sheet = arrange(pictures);
  Value pages = Value::object(), images = Value::object();
  for (size_t i = 0; i < sheet.pages.size(); ++i) {
    const Bitmap& page = sheet.pages[i];
    pages.set(std::to_string(i),
              ATFDecoder::write({ATFDecoder::Kind::rgba, false, page.width, page.height, {page.rgba}}));
  }
  auto units = [](double drawn) { return drawn * interfaceUnits; };
  for (size_t i = 0; i < skins.size(); ++i) {
    auto& parts = skins[i].parts;
    auto [page, x, y] = sheet.places[i];
    auto record = [&, x = x, page = page](int top, int height) {
      Value place = Value::object({{"u", std::to_string(page)},
                                   {"x", x / density},
                                   {"y", top / density},
                                   {"w", skins[i].picture.width / density},
                                   {"h", height / density}});
      const Drawing& d = parts[0]->second;
      if (d.left || d.top)
        place.set("g", Value::list({units(d.left), units(d.top), units(d.right), units(d.bottom)}));
      return place;
    };
    int height = parts[0]->second.picture.height;
    for (size_t part = 0; part < parts.size(); ++part)
      for (const std::string& name : namesOf(*parts[part]))
        images.set(name + ".png", record(y + int(part) * height, height));
    if (parts.size() == 1) continue;
    Value all = record(y, skins[i].picture.height);
    if (skins[i].key.starts_with("states/")) all.set("s", int(parts.size()));
    images.set(skins[i].key + ".png", all);
  }
  for (auto [name, id] : names.items()) {
    if (!images.has(id.s() + ".png")) throw Failure{"pictures.json: no picture " + id.s()};
    images.set(std::string(name) + ".png", images[id.s() + ".png"]);
  }
  writeFile(file, writeAmf3(Value::list({pages, images, Value::object({{"density", density}})})));
}

void packArt(const Arguments& arguments) {
  std::string content = arguments[0] + "/", target = arguments[1] + "/";
  Art art = drawArt(content + "art", interfaceUnits * density);
  Value options = expect(readJson(readText(content + "art/pictures.json")), "pictures.json");
  const Value& packs = options["packs"];
  writePack(target + "pw1000000004/ui_android.dat", skins(art, packs, "interface"), options["names"]);
  writePack(target + "assets/icon/tool/ui_android.dat", skins(art, packs, "icons"), {});

  // Those that stand alone, in their own size.
  std::map<std::pair<std::string, double>, Art> scaled;
  for (auto [file, what] : options["files"].items()) {
    auto found = art.find(what["id"].s());
    if (found == art.end()) throw Failure{"pictures.json: no picture " + what["id"].s()};
    double scale = what["scale"].d();
    Art& family = scaled[{found->second.family, scale}];
    if (family.empty()) family = drawArt(content + "art", scale, found->second.family);
    const Bitmap& picture = family[found->first].picture;
    constexpr ATFDecoder::Kind kind = ATFDecoder::Kind::dxt5;
    writeFile(
        target + std::string(file),
        file.ends_with(".atf")
            ? ATFDecoder::write({kind, false, picture.width, picture.height, {encodeDxt(kind, picture)}})
            : encodePng(picture));
  }
}

const Command command("art", "CONTENT TARGET", "draws content/art and writes the packs of pictures", packArt);

}  // namespace
