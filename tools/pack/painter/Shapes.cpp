#include <set>

#include "Art.h"

Shapes::Shapes(const std::string& folder, std::initializer_list<const char*> families) {
  const std::string text = drawnShapes(folder, families);
  struct Element {
    size_t start;
    std::string id;
  };
  std::vector<Element> open;
  for (size_t at = 0, end; (at = text.find('<', at)) != text.npos; at = end) {
    if (text.compare(at, 4, "<!--") == 0) {
      end = text.find("-->", at);
      continue;
    }
    end = text.find('>', at) + 1;
    if (text[at + 1] != '/') {
      size_t id = text.find(" id=", at);
      std::string name;
      if (id < end) {
        id += 5;
        name = text.substr(id, text.find(text[id - 1], id) - id);  // in either quotes
      }
      open.push_back({at, name});
      if (text[end - 2] != '/') continue;
    }
    auto [start, id] = open.back();
    open.pop_back();
    if (!id.empty()) parts_.emplace(id, text.substr(start, end - start));
    if (text.compare(start, 6, "<style") == 0) styles_ += text.substr(start, end - start);
  }
}

std::string Shapes::withDefs(const std::string& drawing) const {
  std::string needed = styles_;
  std::set<std::string_view> known;
  std::vector<std::string_view> unread{drawing};
  while (!unread.empty()) {
    std::string_view text = unread.back();
    unread.pop_back();
    for (size_t at = 0; (at = text.find('#', at)) != text.npos;) {
      size_t end = text.find_first_of(")\"'", ++at);
      auto part = parts_.find(text.substr(at, end - at));
      if (part == parts_.end() || !known.insert(part->first).second) continue;
      needed += part->second;
      unread.push_back(part->second);
    }
  }
  return "<defs>" + needed + "</defs>" + drawing;
}
