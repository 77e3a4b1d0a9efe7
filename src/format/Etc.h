#pragma once
#include "format/ATFDecoder.h"

// Makes the blocks of the container's DXT pictures ETC2, which every phone reads and which takes as many
// bytes. The header stays; other pictures do, too.
void becomeEtc(Bytes& container);
