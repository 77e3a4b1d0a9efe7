#include "ui/stage/StageObj.h"

#include <algorithm>

void StageObj::changeStage(int width, int height) {
  screenResolutionX = std::max(width, 1);
  screenResolutionY = std::max(height, 1);
  double w = screenResolutionX, h = screenResolutionY;
  scaleX = scaleY = std::min(w / initWidth, h / initHeight);
  startWidth = w / scaleX;
  startHeight = h / scaleY;
  double world = std::min(w / 1024, h / 576);
  mobileWidth = w / world;
  mobileHeight = h / world;
}
