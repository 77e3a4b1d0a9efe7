#pragma once
#include "ui/View.h"

// How windows of the kind `Won` come: the sun rises behind the title, then what stands on the band, piece
// after piece, the best thing last and with light, and the buttons at the end.
namespace Won {
// From appeared(). In a fight the thumb is still at work: `guarded` buttons wait until all of it is there.
void enter(View& window, bool guarded = false);
bool finish(View& window);  // all at once; false when it is all there
}  // namespace Won
