#pragma once
#include <string>

#include "ui/UILabel.h"

// Says something of any length: in smaller letters where the label is too narrow for its usual ones.
inline void fit(UILabel& label, const std::string& text, int usualSize = 22) {
  constexpr double margin = 2;
  label.setSize(usualSize);
  label.setText(text);
  const double room = label.width() - 2 * margin;
  if (label.textWidth() > room) label.setSize(int(usualSize * room / label.textWidth()));
}
