#pragma once
#include "base/Bytes.h"
#include "base/Value.h"

// Action Message Format 0: values one after the other, as the commands of media programs hold them. For
// big-endian readers and writers.
//
// Reads as with Amf3: null and undefined as none, dates as their milliseconds since 1970, class instances as
// objects without their class. What is no value, refers to another one or lies deeper than 100 levels fails
// the reader.
Value readAmf0(ByteReader& in);

// Objects of the program, bytes, and what lies deeper than 100 levels become null.
void writeAmf0(ByteWriter& out, const Value& value);
