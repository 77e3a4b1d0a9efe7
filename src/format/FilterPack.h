#pragma once
#include <string>
#include <utility>
#include <vector>

#include "base/Bytes.h"

// The pack of the word filter: files by name, each deflated on its own.
struct FilterPack {
  std::vector<std::pair<std::string, Bytes>> files;
  std::string error;  // of a file that could not be read; the others are here
};

FilterPack readFilterPack(ByteView bytes);
Bytes writeFilterPack(const FilterPack& pack);
