#pragma once
#include "format/ATFDecoder.h"

// The blocks of a DXT1 or DXT5 picture as ETC2, which every phone reads. They take as many bytes.
Bytes etcOf(ATFDecoder::Kind kind, int width, ByteView blocks);
