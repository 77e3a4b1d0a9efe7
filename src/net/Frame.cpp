#include "net/Frame.h"

#include <vector>

#include "base/Chance.h"
#include "base/Clock.h"
#include "net/XTea.h"

namespace {
constexpr size_t headBlock = 32, trailerSize = 4, largestLength = 65534;
constexpr uint32_t trailer = 0x35353535;

void append(Bytes& to, uint32_t word) {
  for (int i = 0; i < 4; ++i) to.push_back(uint8_t(word >> 8 * i));
}

void appendBlock(Bytes& to, std::vector<uint32_t>& words, int32_t key) {
  int32_t salt = key ? 1 + int32_t(chance() % 65535) : 0;
  if (!key) key = int32_t(Clock::wall() / 1000);
  XTea::encrypt(words, key, salt);
  for (uint32_t word : words) append(to, word);
  append(to, uint32_t(salt));
  append(to, uint32_t(key));
}

std::vector<uint32_t> wordsOf(ByteView bytes) {
  std::vector<uint32_t> words((bytes.size() + 3) / 4);
  for (size_t i = 0; i < bytes.size(); ++i) words[i / 4] |= uint32_t(bytes[i]) << 8 * (i % 4);
  return words;
}

std::vector<uint32_t> readBlock(ByteView block) {
  std::vector<uint32_t> words = wordsOf(block.first(block.size() - 8));
  ByteReader rest(block.last(8));
  int32_t salt = rest.i32(), key = rest.i32();
  XTea::decrypt(words, key, salt);
  return words;
}

// Deciphers the blocks of one frame, which are given without length and trailer.
std::optional<Frame::Message> decode(ByteView blocks) {
  Frame::Message message;
  std::vector<uint32_t> words = readBlock(blocks.first(headBlock));
  std::copy(words.begin(), words.end(), message.head.begin());
  if (blocks.size() > headBlock) {
    words = readBlock(blocks.subspan(headBlock));
    if (words.empty() || int32_t(words[0]) != message.head[0]) return std::nullopt;
    message.body.reserve(words.size() * 4);
    for (size_t i = 1; i < words.size(); ++i) append(message.body, words[i]);
  }
  return message;
}
}  // namespace

std::optional<Bytes> Frame::write(const SimpleCmd& message, int32_t key) {
  size_t bodyBlock = message.body.empty() ? 0 : (message.body.size() + 7) / 4 * 4 + 8;
  size_t length = headBlock + bodyBlock + trailerSize;
  if (length > largestLength) return std::nullopt;
  Bytes frame = {uint8_t(length), uint8_t(length >> 8)};
  frame.reserve(length + 2);
  std::vector<uint32_t> words(message.head.begin(), message.head.end());
  appendBlock(frame, words, key);
  if (bodyBlock) {
    words = wordsOf(message.body);
    words.insert(words.begin(), uint32_t(message.head[0]));
    appendBlock(frame, words, key);
  }
  append(frame, trailer);
  return frame;
}

Frame::Next Frame::read(ByteView stream, size_t& used, std::optional<Message>& message) {
  ByteReader reader(stream.subspan(used));
  if (reader.left() < 2) return Next::wait;
  constexpr size_t withoutBody = headBlock + trailerSize, leastBody = 8;
  size_t length = reader.u16();
  if (length != withoutBody && (length < withoutBody + leastBody || length > largestLength))
    return Next::broken;
  if (reader.left() < length) return Next::wait;
  message = decode(reader.bytes(length - trailerSize));
  used += 2 + length;
  return Next::frame;
}
