#pragma once
#include "base/EventControl.h"

constexpr Event<> S_ziziruviziData{"S_ziziruviziData"};  // asks what the tower has taught by now
