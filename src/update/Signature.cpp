#include "update/Signature.h"

#include "base/Log.h"
#include "base/Text.h"
#include "platform/Crypto.h"
#include "platform/NRTUtils.h"

bool Signature::verify(ByteView file, ByteView signature) {
  auto text = NRTUtils::readString(NRTUtils::appDirResolvePath("publisher.key"));
  auto key = text ? Crypto::unhex(trim(*text)) : std::nullopt;
  return key && Crypto::verify(*key, file, signature);
}

std::optional<Bytes> Signature::read(const std::string& path) {
  for (auto resolve : {NRTUtils::appStoResolvePath, NRTUtils::appDirResolvePath}) {
    auto file = NRTUtils::readByte(resolve(path));
    if (!file) continue;
    auto signature = NRTUtils::readByte(resolve(path + ".sig"));
    if (signature && verify(*file, *signature)) return file;
    Log::warn("not signed by the publisher", path);
  }
  return std::nullopt;
}
