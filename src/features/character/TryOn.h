#pragma once
#include "base/EventControl.h"

// The figure beside the pages of what one wears shows what is chosen there.
constexpr Event<std::string, int> try_on{"try_on"};  // an item, "" for none; where it is worn, see EqConst
constexpr Event<int> try_title{"try_title"};         // over the head; 0: none
