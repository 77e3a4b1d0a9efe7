#pragma once
#include <random>

// What decides whatever is left to chance: chance() % 100, std::ranges::shuffle(all, chance).
inline std::minstd_rand chance{std::random_device()()};
