#pragma once
// The same for the floors of the game.
#include "base/common.h"
#include "data/table/Tables.h"
#include "data/text/ErrorUtil.h"
#include "game/ErrAlert.h"
#include "game/Feature.h"
#include "game/MessageAlert.h"
#include "game/UserData.h"
#include "ui/UIButton.h"
#include "ui/stage/App.h"
