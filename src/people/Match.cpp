#include "people/Match.h"

#include "game/ErrAlert.h"

bool Match::free(bool tell) {
  constexpr int beingMatched = 20113;
  if (asked && tell) ErrAlert::AlertCode(beingMatched);
  return !asked;
}
