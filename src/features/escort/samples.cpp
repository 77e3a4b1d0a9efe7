// What the gallery shows of carts.
#include "widgets/HallSample.h"

static const Gallery::Window sends("talk-guild-cart", [] { sampleTalk(372, 800500015); });
