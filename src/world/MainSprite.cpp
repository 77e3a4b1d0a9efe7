#include "world/MainSprite.h"

#include "game/UserData.h"

MainSprite::MainSprite() { SendEvent(EventControl::sceneenter, UserData::getInstance().data->sceneId); }
