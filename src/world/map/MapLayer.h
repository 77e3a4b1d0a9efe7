#pragma once
#include <map>

#include "engine/sprite/CoverImage.h"
#include "engine/sprite/TileImage.h"

// The ground: the current scene's picture, in tiles. Those in view are shown, and loaded in time by what is
// around them; what was left behind is let go. Until a tile is there, its part of the overview stands in.
class MapLayer : public Counted {
 public:
  explicit MapLayer(bool isAtf = true) : isAtf_(isAtf) {}  // else its tiles are plain pictures
  ~MapLayer() override { dispose(); }

  void changeID(int scene);          // shows this one from now on
  void setViewCenter(Point offset);  // where the upper left corner of the map is on the screen
  bool complete() const;             // all that is in view is there, or cannot be had
  bool isBare() const;               // there is nothing to be seen of it yet
  void dispose();                    // lets go of the scene

 private:
  // From a tile to the one past the last.
  struct Range {
    int left = 0, top = 0, right = 0, bottom = 0;
    bool operator==(const Range&) const = default;
    Range grown(int by) const { return {left - by, top - by, right + by, bottom + by}; }
    bool contains(int row, int col) const { return col >= left && col < right && row >= top && row < bottom; }
  };
  void show();
  Ref<TileImage> request(int row, int col, int index) const;
  void forget(int row, int col, Ref<TileImage>& tile) const;

  const bool isAtf_;
  int scene_ = 0;  // whose files they are, 0 none
  Range view_;
  std::map<std::pair<int, int>, Ref<TileImage>> tiles_;  // by row and column
  Ref<CoverImage> cover_;                                // null when the scene has none
};
