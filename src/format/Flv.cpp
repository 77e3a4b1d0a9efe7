#include "format/Flv.h"

#include "base/Clock.h"

namespace {
constexpr size_t flags = 4;  // where the file tells what it holds
constexpr int headerSize = 9, tagSize = 11;

void u24(ByteWriter& out, uint32_t number) {
  out.u8(uint8_t(number >> 16));
  out.u16(uint16_t(number));
}
uint32_t u24(ByteReader& in) {
  uint32_t high = in.u8();
  return high << 16 | in.u16();
}
}  // namespace

FlvWriter::FlvWriter() : created_(Clock::now()) {
  ByteWriter out(true);
  out.text("FLV");
  out.u8(1);
  out.u8(5);
  out.u32(headerSize);
  mByteArray = std::move(out.data);
}

void FlvWriter::write(int tag, ByteView data) {
  if (tag != audio && tag != video) return;
  if (start_ < 0) start_ = Clock::now();
  auto time = uint32_t(Clock::now() - start_);
  ByteWriter out(true);
  out.data = std::move(mByteArray);
  out.u32(mPreTagSize_);
  out.u8(uint8_t(tag));
  u24(out, uint32_t(data.size()));
  u24(out, time);
  out.u8(0);
  u24(out, 0);
  out.bytes(data);
  mByteArray = std::move(out.data);
  mPreTagSize_ = tagSize + uint32_t(data.size());
  (tag == audio ? mHasAudio_ : mHasVideo_) = true;
}

void FlvWriter::close() {
  mByteArray[flags] = uint8_t(mHasAudio_ * 4 + mHasVideo_);
  mDuration = double(Clock::now() - created_) / 1000;
}

Result<Bytes> Flv::sound(ByteView file) {
  constexpr int mp3 = 2, slowMp3 = 14;  // the latter of 8,000 Hz
  ByteReader in(file, true);
  if (in.text(3) != "FLV") return Error{"no FLV", true};
  in.bytes(2);
  in.seek(in.u32());
  Bytes sound;
  while (in.ok() && in.left() > 4) {
    in.u32();  // the size of the one before
    int tag = in.u8();
    size_t size = u24(in);
    in.bytes(7);
    ByteView data = in.bytes(size);
    if (!in.ok()) break;  // cut off: what came before it can be heard
    if (tag != FlvWriter::audio || data.empty()) continue;
    if (int format = data[0] >> 4; format != mp3 && format != slowMp3) return Error{"no MP3", true};
    sound.insert(sound.end(), data.begin() + 1, data.end());
  }
  if (sound.empty()) return Error{"no sound", true};
  return sound;
}
