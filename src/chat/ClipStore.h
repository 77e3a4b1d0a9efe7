#pragma once
#include <optional>
#include <string>

#include "platform/Http.h"

// Spoken words, as an ordinary line of chat carries them.
struct VoiceClip {
  std::string url;
  int milliseconds = 0;

  std::string content() const;  // the whole line
  // Anything else is text, and so is a clip from anywhere but the store.
  static std::optional<VoiceClip> read(std::string_view content);
  static constexpr auto fields() { return fieldsOf<&VoiceClip::url, &VoiceClip::milliseconds>(); }
};

// Where the clips of all players lie: a service of its own. The configuration's "voice" tells its
// `upload_endpoint` (scheme and host), `appid`, `bucket`, `secret_id` and `secret_key`; and `source` when
// clips are fetched from another host.
namespace ClipStore {

bool isConfigured();  // else nobody speaks, and there are no buttons for it
bool holds(std::string_view url);

// Stores a recording and tells its address, "" when that failed; and whether the store has answered.
Ref<HttpCall> put(ByteView file, Handler<const std::string&, bool> done, std::string_view extension = "flv");

// What proves to the store that a request is ours.
std::string authorization(const std::string& path, int64_t seconds, int random);

}  // namespace ClipStore
