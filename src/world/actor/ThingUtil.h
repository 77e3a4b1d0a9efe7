#pragma once
#include <functional>
#include <string>
#include <vector>

#include "world/actor/Animal.h"

// Finds actors of the scene, for everybody. Null when there is none, and while nobody plays.
namespace ThingUtil {

Thing* getThingById(Int64 id);                       // whatever lives or lies there, the own character too
Thing* getThingByName(const std::string& nickname);  // a player
ThingData* getDataById(Int64 id);
std::vector<Ref<Thing>> getThingsByKind(int kind);

// The nearest monster in view that one may aim at, of that kind or of any.
using Fits = std::function<bool(const Animal&)>;
Animal* getMonster(const std::string& cid, bool all = false, const Fits& fits = {});

// The nearest node in view that may be gathered, of that kind or with "" of any.
Thing* getProBase(const std::string& cid);
// Those that the server refused are no longer offered in this scene.
void refuseProduce(Int64 id);
void forgetRefused();

bool OnlyshowName(const ThingData& data);  // its name is always shown

}  // namespace ThingUtil
