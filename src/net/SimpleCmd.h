#pragma once
#include <array>
#include <string_view>

#include "base/Bytes.h"
#include "base/Int64.h"

// A request: its id, five more head words that are rarely used, and its fields in the order of the wire.
//   connection->Send(SimpleCmd(100002).writeStr(name).writeInt(gender).writeInt(faction));
class SimpleCmd {
 public:
  explicit SimpleCmd(int32_t typeId) : head{typeId} {}

  std::array<int32_t, 6> head;
  Bytes body;

  int32_t TypeId() const { return head[0]; }

  SimpleCmd& writeInt(int32_t value) { return append(uint32_t(value), 4); }
  SimpleCmd& writeShort(int32_t value) { return append(uint32_t(value), 2); }
  SimpleCmd& writeInt64(Int64 id) { return append(id.low, 4).append(id.high, 4); }
  SimpleCmd& writeStr(std::string_view text) {  // a text beyond 65535 bytes is cut there
    text = text.substr(0, 65535);
    append(uint32_t(text.size()), 2);
    body.insert(body.end(), text.begin(), text.end());
    return *this;
  }

 private:
  SimpleCmd& append(uint32_t value, int bytes) {
    for (int i = 0; i < bytes; ++i) body.push_back(uint8_t(value >> 8 * i));
    return *this;
  }
};
