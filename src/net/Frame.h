#pragma once
#include <array>
#include <optional>

#include "net/SimpleCmd.h"

// What travels on every connection, in both directions: u16 length of what follows, the six head words
// enciphered, the message id and the body enciphered when there is a body, "5555". Each enciphered block ends
// with its salt and key.
namespace Frame {

struct Message {
  std::array<int32_t, 6> head;
  Bytes body;  // filled up with zeros to whole words
};

// `key` is the server's clock in seconds, 0 when it is not known. Nothing for a body that no frame can hold.
std::optional<Bytes> write(const SimpleCmd& message, int32_t key);

// The next whole frame behind what is used of the stream already.
enum class Next { frame, wait, broken };  // broken: the stream makes no sense from here on
// No message: the frame was dropped.
Next read(ByteView stream, size_t& used, std::optional<Message>& message);

// The blocks of one frame, without length and trailer.
std::optional<Message> decode(ByteView blocks);

}  // namespace Frame
