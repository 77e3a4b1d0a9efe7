#pragma once
#include <string_view>
#include <vector>

// The components that a layout may hold, as the interface knows them.
struct Component {
  const char* element;
  const char* type;    // its class
  const char* header;  // under src/ui
  const char* attributes;
  bool touched;  // a finger must be able to hit it

  static const Component* find(std::string_view element);  // null when there is none
  static const std::vector<Component>& all();
  std::vector<std::string_view> names() const;  // of its attributes, with those that every component has
  bool has(std::string_view attribute) const;
};
