#include "features/role/RoleName.h"

#include <random>

#include "base/Text.h"
#include "data/ErrorUtil.h"

int RoleName::random(int count) {
  static std::minstd_rand source{std::random_device()()};
  return std::uniform_int_distribution(0, count - 1)(source);
}

std::string RoleName::getRandomName(int sex) {
  auto part = [](int key) {
    const std::vector<std::string>& all = ErrorUtil::getArray(key);
    return replaceAll(all[size_t(random(int(all.size())))], "\"", "");
  };
  int first = sex == 1 ? 20008 : 20010;
  std::string name = part(first);
  return name + part(first + 1);
}
