#include "TileMap.h"

#include <cctype>
#include <cstring>
#include <filesystem>

#include "Command.h"
#include "base/Text.h"

TileMap readMap(const std::string& file) {
  TileMap map{std::filesystem::path(file).stem(), {}};
  std::string text = readText(file);
  for (std::string_view line : split(text, "\n"))
    if (!line.empty()) map.rows.emplace_back(line);
  if (map.rows.empty()) throw Failure{file + ": an empty map"};
  for (size_t y = 0; y < map.rows.size(); ++y) {
    const std::string place = file + ":" + std::to_string(y + 1) + ": ";
    for (char cell : map.rows[y])  // it would look like grass, and stop everybody
      if (!std::isalpha(uint8_t(cell)) && !std::strchr(".,~=*^#", cell))
        throw Failure{place + "a character that no cell has"};
    if (map.rows[y].size() != map.rows[0].size()) throw Failure{place + "not as wide as the first row"};
  }
  return map;
}

bool isFree(char cell) { return cell == '.' || cell == ',' || cell == '=' || (cell >= 'a' && cell <= 'z'); }
