#include <filesystem>

#include "format/ATFDecoder.h"
#include "format/Dxt.h"
#include "run.h"
#include "support/support.h"

namespace {

const std::string content = testing::TempDir() + "/maps/", target = testing::TempDir() + "/maps-out/";

// What a texture of the map shows at a place.
std::string colorAt(const std::string& file, int x, int y) {
  Bytes bytes = readFile(target + "assets/map_android/" + file);
  auto texture = ATFDecoder::read(bytes);
  if (!texture) return texture.error();
  Bitmap picture = decodeDxt(texture->kind, texture->width, texture->height, texture->levels[0]);
  const uint8_t* pixel = &picture.rgba[size_t(y * picture.width + x) * 4];
  return pixel[0] > 200 ? "red" : pixel[1] > 200 ? "lime" : pixel[2] > 200 ? "blue" : "black";
}

}  // namespace

TEST(Maps, arePaintedFromTheirCells) {
  writeFile(content + "art/world.svg", bytesOf(R"(<svg xmlns="http://www.w3.org/2000/svg">
    <g id="tuft"><rect/><g/></g><g id="lotus"><rect/><g/></g><g id="ripple"><rect/><g/></g>
    <g id="fallen-leaves"><rect/><g/></g>
    <g id="hut" transform='translate(500 0)'><rect width="60" height="100" fill="none"/>
      <g transform='translate(30 100)'><rect x="-30" y="-100" width="60" height="100"/></g></g></svg>)"));
  writeFile(content + "art/town.svg", bytesOf(R"(<svg xmlns="http://www.w3.org/2000/svg"><defs><g id="ground">
    <rect width="999" height="999" fill="lime"/><use href="#paving" fill="red"/><use href="#water" fill="blue"/>
    </g></defs></svg>)"));
  writeFile(content + "map/legend.json", bytesOf(R"({"H": "hut"})"));
  writeFile(content + "map/7.txt", bytesOf("....,,,,,,\n....,,,,,,\n....,,,,,,\n....,,,#,,\n....,,,H,,\n"
                                           "....,,,,,,\n....,,,,~~\n....,,,,~~\n"));
  ASSERT_EQ(run("maps", {content, target, content + "map/7.txt"}), "");

  EXPECT_EQ(colorAt("s7/s7_0_0.atf", 100, 100), "red");
  EXPECT_EQ(colorAt("s7/s7_0_1.atf", 100, 20), "lime");
  EXPECT_EQ(colorAt("s7/s7_1_2.atf", 60, 40), "blue");  // row before column
  EXPECT_EQ(colorAt("s7/s7_0_1.atf", 194, 170), "black")
      << "the hut stands with its foot in the cell's middle";
  EXPECT_EQ(colorAt("s7/s7_0_1.atf", 194, 190), "lime");
  EXPECT_EQ(colorAt("android/s7_s.atf", 1000, 500), "blue") << "the small picture holds the whole map";
}
