#pragma once
#include <string>
#include <string_view>
#include <vector>

using Samples = std::vector<float>;
constexpr double rate = 44100;  // samples a second

struct Note {
  double hz;
  double seconds;    // until the next one of its part
  double force;      // 1 is the usual
  unsigned& chance;  // where its noise begins; no two notes are quite the same
};

// How a note sounds until it has died away; about as loud as all others.
using Instrument = Samples (*)(const Note&);
Instrument instrument(std::string_view name);  // null: nobody plays that

// -1 to 1, the same numbers in every build.
float noise(unsigned& chance);

// What is heard of a score, see content/sound/README.md.
struct Recording {
  Samples left, right;
};
// An effect must be heard among all others, also from a small speaker.
Recording play(const std::string& score, const std::string& about, bool effect = true);
