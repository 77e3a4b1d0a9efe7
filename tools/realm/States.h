#pragma once
#include "realm/Realm.h"

// What a character has for a while, wherever it is: cards, a rank on trial. Its record keeps until when.
namespace States {
enum { vipOnTrial = 127, braver = 201, thicker = 202 };  // the last two by drinks, in hundredths

void lend(Realm& realm, Guest& guest, int state, int seconds, int value = 0);  // so much longer, if it has it
int64_t until(const Value& role, int state);                                   // the realm's second; 0: never
int valueOf(Realm& realm, const Value& role, int state);                       // 0 when it has it no longer
bool hasCard(const Character& me, int card);                                   // from 0
int ofCards(Realm& realm, const Value& role, std::string_view privilege);  // the most that one of them gives
}  // namespace States
