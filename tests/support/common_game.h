#pragma once
// The same for those of the game.
#include "game/common.h"
#include "support/InGame.h"
#include "support/Screen.h"
