#pragma once
// What the numbers of places say, to the game and to its server.
namespace SceneConst {
// No slip leads out of dungeons, nor out of the prison.
inline bool holdsBack(int scene) { return scene / 10'000 == 2 || (scene >= 11600 && scene <= 11612); }
// Chiefs that one meets alone. Of them the server tells how many runs were bought, not what waits.
inline bool isAlone(int dungeon) { return dungeon / 1000 == 22; }
}  // namespace SceneConst
