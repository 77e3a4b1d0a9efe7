#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <vector>

#include "base/Pattern.h"
#include "base/Type.h"
#include "ui/List.h"
#include "ui/UIButton.h"

// Finds wrong names in what views show. A view passes over a field for which it has no control, since that
// may be for the code, as the id of a row. If the code gives such a field but never reads it, the test fails.

namespace {

std::map<std::string, std::string> readSources() {  // each header in one text with its .cpp file
  std::map<std::string, std::string> all;
  for (auto& entry : std::filesystem::recursive_directory_iterator("src")) {
    std::filesystem::path file = entry.path();
    if (file.extension() != ".cpp" && file.extension() != ".h") continue;
    std::ifstream text(file);
    all[file.replace_extension()].append(std::istreambuf_iterator(text), {});
  }
  return all;
}

// The code that names the class of a layout, or of the layout whose list has it as its rows: those of the
// list `gifts` in "pray" are "prayGifts".
std::string usersOf(const std::string& layout) {
  static const auto sources = readSources();
  std::vector<std::string> classes;
  for (size_t end = layout.size(); end; --end)
    if (end == layout.size() || isupper(layout[end])) classes.push_back(layout.substr(0, end) + "UI");
  std::string users;
  for (auto& [file, code] : sources)
    if (std::ranges::any_of(classes, [&](auto& name) { return code.find(name) != code.npos; })) users += code;
  return users;
}

bool isOnlyWritten(const std::string& field, const std::string& layout) {
  static std::map<std::pair<std::string, std::string>, bool> known;
  const auto [answer, isNew] = known.try_emplace({field, layout});
  if (!isNew) return answer->second;
  const std::string code = usersOf(layout), name = '"' + field + '"';
  const Pattern writes(R"re((\(\s*\{\{|,\s*\{|\bset\())re" + name);  // in Value::object({{"a", 1}, {"b", 2}})
  const std::string rest = writes.replace(code, "");
  return answer->second = rest.size() < code.size() && rest.find(name) == rest.npos;
}

bool isKey(const std::string& field, const View& row) {
  const Node3D* cells = row.parent();
  auto* list = dynamic_cast<const List*>(cells ? cells->parent() : nullptr);
  return list && list->key == field;
}

void check(const View& view, const std::string& path, const Value& record) {
  const std::string layout = std::filesystem::path(path).stem();
  for (auto [name, value] : record.items()) {
    const std::string field(name);
    const UIBase3D* control = view.getComp(field);
    if (!control && !isKey(field, view) && isOnlyWritten(field, layout))
      ADD_FAILURE() << layout << " has no control \"" << field << "\", and no code reads that field";
    if (!control || dynamic_cast<const View*>(control) || dynamic_cast<const CheckBox*>(control)) continue;
    for (auto [property, content] : value.items())
      if (auto* member = Type::of(*control)->member(property); !member || !member->set)
        ADD_FAILURE() << field << " in " << layout << " has no property \"" << property << "\"";
  }
}
const bool checks = (View::witness = check, true);

}  // namespace
