#pragma once
// What the numbers of places say, to the game and to its server.
namespace SceneConst {
// Whoever sits in a cell holds the door to the next one.
inline bool isPrison(int scene) { return scene / 100 == 116; }
// No slip leads out of dungeons, nor out of the prison.
inline bool holdsBack(int scene) { return scene / 10'000 == 2 || isPrison(scene); }
// Chiefs that one meets alone. Of them the server tells how many runs were bought, not what waits.
inline bool isAlone(int dungeon) { return dungeon / 1000 == 22; }
}  // namespace SceneConst
