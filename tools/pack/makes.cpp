#include <fmt/format.h>

#include "Art.h"
#include "base/Text.h"

// Drawings whose name ends with "-*" are there once for each make.
std::string inEachMake(const std::string& drawing) {
  constexpr std::string_view sign = "<g id=\"make-", opens = "\n  <g id=\"", closes = "\n  </g>";
  constexpr int cell = 72;
  struct Make {
    std::string number, colours;
  };
  std::vector<Make> makes;
  for (size_t at = 0; (at = drawing.find(sign, at)) != drawing.npos; ++at) {
    size_t number = at + sign.size(), quote = drawing.find('"', number);
    makes.push_back({drawing.substr(number, quote - number),
                     drawing.substr(quote + 1, drawing.find('>', quote) - quote - 1)});
  }
  if (makes.empty()) return drawing;
  std::string all;
  size_t done = 0;
  int row = 0;
  for (size_t at = 0; (at = drawing.find(opens, at)) != drawing.npos; ++at) {
    size_t quote = drawing.find("-*\"", at), end = drawing.find(closes, at);
    if (quote != drawing.find('"', at + opens.size()) - 2 || end == drawing.npos) continue;
    all.append(drawing, done, at - done);
    done = end + closes.size();
    std::string one = drawing.substr(quote + 3, done - quote - 3);
    std::string name = drawing.substr(at + opens.size(), quote - at - opens.size());
    for (size_t i = 0; i < makes.size(); ++i)
      all += fmt::format("{}{}-{}\" transform=\"translate({} {})\"{}{}", opens, name, makes[i].number,
                         cell * int(i), cell * row, makes[i].colours, replaceAll(one, "*", makes[i].number));
    ++row;
  }
  return all + drawing.substr(done);
}
