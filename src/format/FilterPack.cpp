#include "format/FilterPack.h"

#include <zlib.h>

#include "format/Packing.h"

namespace {
constexpr size_t mostPlain = 64 << 20;
constexpr size_t trailer = 8;  // check sum and size of the plain file

enum Flag { reserved = 0x07, hasComment = 0x08, hasName = 0x10, hasExtra = 0x20, hasCheckSum = 0x40 };

void skipText(ByteReader& in) {
  while (in.ok() && in.u8()) {
  }
}

Result<Bytes> readMember(ByteView member) {
  ByteReader in(member);
  bool signature = in.u8() == 0x2B && in.u8() == 0xFF && in.u8() == 0x0A;
  int flags = in.u8();
  if (!signature || flags & reserved)
    return Error{"The specified data is not in GZIP file format structure."};
  in.bytes(6);  // time, and two bytes about the program that packed it
  if (flags & hasExtra) in.bytes(in.u16());
  if (flags & hasName) skipText(in);
  if (flags & hasComment) skipText(in);
  if (flags & hasCheckSum) in.u16();
  if (!in.ok() || in.left() < trailer) return Error{"a file of the pack is too short"};
  Result<Bytes> plain = unpack(in.bytes(in.left() - trailer), Packing::raw, mostPlain);
  if (!plain) return Error{"The specified source is not a GZIP file format file or data."};
  return plain;
}
}  // namespace

FilterPack readFilterPack(ByteView bytes) {
  FilterPack pack;
  ByteReader in(bytes, true);
  while (in.left() > 0) {
    std::string name(in.text(in.u16()));
    uint32_t size = in.u32();
    ByteView member = in.bytes(size);
    if (!in.ok()) {
      pack.error = "the pack ends within a file";
      break;
    }
    Result<Bytes> plain = readMember(member);
    if (plain)
      pack.files.emplace_back(std::move(name), std::move(*plain));
    else
      pack.error = name + ": " + plain.error();
  }
  return pack;
}

Bytes writeFilterPack(const FilterPack& pack) {
  ByteWriter out(true);
  for (auto& [name, plain] : pack.files) {
    ByteWriter member;
    member.bytes(Bytes{0x2B, 0xFF, 0x0A, 0, 0, 0, 0, 0, 0, 0xFF});
    member.bytes(::pack(plain, Packing::raw));
    member.u32(uint32_t(crc32(0, plain.data(), uInt(plain.size()))));
    member.u32(uint32_t(plain.size()));
    out.u16(uint16_t(name.size()));
    out.text(name);
    out.u32(uint32_t(member.data.size()));
    out.bytes(member.data);
  }
  return out.data;
}
