#pragma once
#include <array>
#include <cstdint>

// What components start with. They read it when they are made, so a change reaches only later ones.
struct Styles {
  inline static int fontSize = 24;       // captions of buttons
  inline static int buttonStateNum = 2;  // pictures in the skin of a button
  inline static std::array<uint32_t, 4> buttonLabelColors{0xF9F5E0, 0xF9F5E0, 0xF9F5E0, 0xC0C0C0};
  inline static uint32_t labelColor = 0xE5E1C3;
  inline static uint32_t tipTextColor = 0xE5E1C3;
};
