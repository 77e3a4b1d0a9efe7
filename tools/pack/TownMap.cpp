#include "TownMap.h"

#include <filesystem>

#include "Command.h"
#include "base/Text.h"

TownMap readMap(const std::string& file) {
  TownMap map{std::filesystem::path(file).stem(), {}};
  std::string text = readText(file);
  for (std::string_view line : split(text, "\n"))
    if (!line.empty()) map.rows.emplace_back(line);
  if (map.rows.empty()) throw Failure{file + ": an empty map"};
  for (size_t y = 0; y < map.rows.size(); ++y)
    if (map.rows[y].size() != map.rows[0].size())
      throw Failure{file + ":" + std::to_string(y + 1) + ": not as wide as the first row"};
  return map;
}

bool isFree(char cell) { return cell == '.' || cell == ',' || cell == '=' || (cell >= 'a' && cell <= 'z'); }
