// Whoever keeps the lamps, in the gallery: before a watch.
#include "features/lampwatch/Lampwatch.h"
#include "widgets/HallSample.h"

static const Gallery::Window offers("lamps-offer", [] { sampleTalk(214, Lampwatch::keeper); });
