#include "ui/EditText.h"

#include <algorithm>

#include "base/Text.h"

namespace {
// Letters and digits make words; a Chinese character is one by itself.
bool inWord(char32_t c) {
  return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_';
}
}  // namespace

std::string EditText::text() const { return encodeUtf8(characters_); }

void EditText::setText(std::string_view text) {
  characters_ = decodeUtf8(text);
  composing_.clear();
  caret_ = anchor_ = size();
}

std::string EditText::selectedText() const {
  return encodeUtf8(
      std::u32string_view(characters_).substr(selectionBegin(), selectionEnd() - selectionBegin()));
}

void EditText::moveTo(int position, bool select) {
  caret_ = std::clamp(position, 0, size());
  if (!select) anchor_ = caret_;
}

void EditText::selectAll() {
  anchor_ = 0;
  caret_ = size();
}

void EditText::selectWord(int position) {
  position = std::clamp(position, 0, size());
  int from = position, to = position;
  while (from > 0 && inWord(characters_[from - 1])) --from;
  while (to < size() && inWord(characters_[to])) ++to;
  if (from == to && to < size()) ++to;
  anchor_ = from;
  caret_ = to;
}

bool EditText::allowed(char32_t character) const {
  if (character == '\n') return multiline;
  if (character < ' ' || character == 0x7f) return false;
  std::u32string rules = decodeUtf8(restrict);
  if (rules.empty()) return true;
  bool allow = true, found = rules[0] == '^';
  for (size_t i = 0; i < rules.size(); ++i) {
    if (rules[i] == '^') {
      allow = !allow;
      continue;
    }
    if (rules[i] == '\\' && i + 1 < rules.size()) ++i;
    char32_t from = rules[i], to = from;
    if (i + 2 < rules.size() && rules[i + 1] == '-') {
      i += 2;
      if (rules[i] == '\\' && i + 1 < rules.size()) ++i;
      to = rules[i];
    }
    if (character >= from && character <= to) found = allow;
  }
  return found;
}

bool EditText::insert(std::string_view text) {
  composing_.clear();
  std::u32string typed;
  for (char32_t character : decodeUtf8(text))
    if (allowed(character)) typed += character;
  int room = maxChars ? maxChars - size() + selectionEnd() - selectionBegin() : int(typed.size());
  typed.resize(std::clamp<int>(typed.size(), 0, std::max(room, 0)));
  if (typed.empty()) return false;
  eraseSelection();
  characters_.insert(caret_, typed);
  caret_ = anchor_ = caret_ + int(typed.size());
  return true;
}

bool EditText::eraseSelection() {
  if (!selected()) return false;
  int from = selectionBegin();
  characters_.erase(from, selectionEnd() - from);
  caret_ = anchor_ = from;
  return true;
}

bool EditText::eraseBack() {
  if (eraseSelection()) return true;
  if (caret_ == 0) return false;
  characters_.erase(--caret_, 1);
  anchor_ = caret_;
  return true;
}

bool EditText::eraseForward() {
  if (eraseSelection()) return true;
  if (caret_ == size()) return false;
  characters_.erase(caret_, 1);
  return true;
}

void EditText::compose(std::string_view text) {
  composing_ = decodeUtf8(text);
  if (!composing_.empty()) eraseSelection();
}
