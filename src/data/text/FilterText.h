#pragma once
#include <map>
#include <string>
#include <unordered_map>
#include <vector>

#include "base/Bytes.h"
#include "base/Pattern.h"

// Finds the words that nobody may say, in names and in what goes to the chat. Neither white space nor
// capitals hide a word. Most words are plain, some are regular expressions.
class FilterText {
 public:
  static FilterText& getInstance(const std::string& id = "default");  // each has words of its own

  void init(ByteView pack);  // adds the words and rules of a filter pack
  void addWord(std::string_view word);
  // How much a message looks like an advertiser's: the points of all rules that it breaks.
  double getPoint(std::string_view message) const;

  std::string getFilterStr(std::string_view text);  // "*" for each letter of a word, and no white space
  bool validate(std::string_view text);             // it holds a word
  static bool isBlank(std::string_view text);       // it shows nothing, on whatever keyboard it was typed

 private:
  void addSpamRules(std::string_view document);
  void dropCostly();
  size_t wordAt(std::u32string_view text) const;  // how long the word is that it begins with, 0 for none

  // Plain words are ways through a tree: from a node, by a letter, to the next node.
  std::unordered_map<uint64_t, uint32_t> ways_;
  std::vector<int> ends_{0};  // by node: which word ends there, 0 none
  int words_ = 0;

  struct Rule {
    std::string word;
    char32_t begins;  // only texts with this letter can match; 0: any text
    Pattern pattern;
  };
  std::vector<Rule> rules_;
  std::map<std::string, std::pair<Pattern, double>> spam_;  // by the rule, with its points
};

// What others may read: words that nobody may say, by both filters, become stars. Clean text stays as it was
// typed.
std::string masked(std::string_view text);
