#pragma once
#include <string>
#include <unordered_map>

#include "base/Bytes.h"
#include "base/Result.h"

// Which files there are, and the MD5 of each: "v2.dat" on the resource server says what it offers,
// "v2_cur.dat" on the device what it has. Paths are relative to the resource root.
struct Manifest {
  std::unordered_map<std::string, std::string> files;  // MD5 as hexadecimal text, by path
  int64_t made = 0;  // seconds since 1970. On the device: that of the newest game that was shipped or has run

  const std::string& md5(const std::string& path) const;  // "" for an unknown file
};

Result<Manifest> readManifest(ByteView file);
Bytes writeManifest(const Manifest& manifest);
