#pragma once
#include <functional>
#include <unordered_map>
#include <unordered_set>

#include "base/Handler.h"
#include "base/Result.h"
#include "base/Value.h"
#include "engine/TextureSet.h"

// One file on its way, or loaded. Callers are handed it and read what they asked for.
class AssetLoader : public Counted {
 public:
  enum class Kind { bytes, object, bitmapTexture, atfTexture };

  const std::string key;
  const Kind kind;
  Bytes data;               // of loadBin
  Value asset;              // of loadObj; none when the file does not hold one
  Ref<TextureSet> texture;  // of loadBmdTexture and loadAtfTexture

  // Called once when the file cannot be had; the callbacks of the request are not called then.
  void onError(Handler<AssetLoader&> handler) { failed_.push_back(std::move(handler)); }

  int index() const { return index_; }

  AssetLoader(std::string key, Kind kind, bool isCache, int index)
      : key(std::move(key)), kind(kind), isCache_(isCache), index_(index) {}

 private:
  friend class IO;
  bool isCache_;
  int index_;
  std::vector<Handler<AssetLoader&>> calbaks_, failed_;
  Handler<Result<Bytes>&> reload_;  // set: brings back the file of a texture that was loaded before
};

// The queue through which every file of the game is loaded, by key: its URL or path. Requests for one key
// share one load. A request returns the loader, or null when the key has failed before: it never calls back
// then. A callback may come before the request returns; one that fails costs a warning and only its own call.
//
//   Engine3D::io.loadAtfTexture("png.comp.btn", on<&Image3D::imageLoader_complete>(this));
class IO : public Counted {
 public:
  using Callback = Handler<AssetLoader&>;

  // `isCache` keeps what was loaded for later requests. Lower indices load first.
  AssetLoader* loadBin(const std::string& key, Callback callback, bool isCache = false, int index = 0);
  AssetLoader* loadObj(const std::string& key, Callback callback, bool isCache = false, int index = 0);
  AssetLoader* loadBmdTexture(const std::string& key, Callback callback, bool isCache = true, int index = 0);
  AssetLoader* loadAtfTexture(const std::string& key, Callback callback, bool isCache = true, int index = 0);
  AssetLoader* load(const std::string& key, AssetLoader::Kind kind, Callback callback, bool isCache,
                    int index);

  // Puts a texture under a key, as if it had been loaded. A bitmap replaces what is there, a texture does
  // not.
  void pushBmdTexture(const std::string& key, Bitmap bitmap);
  void pushATFTexture(const std::string& key, Ref<TextureSet> texture);

  void setIndex(AssetLoader& loader, int index);  // moves a load that waits

  AssetLoader* pooled(const std::string& key) const;  // null unless it is loaded and kept
  void disposeAsset(const std::string& key);          // forgets it, loaded or on its way

  int maxLoading = 8;  // at once
  bool loading() const { return !waits_.empty() || !loading_.empty(); }
  std::unordered_map<std::string, Bytes> cache;  // bytes to take in place of a file

  // Fetches the bytes of a URL and tells the outcome once, now or later. Reads local files until the
  // versioning loader is installed.
  using Fetched = Handler<Result<Bytes>&>;
  std::function<void(const std::string& url, Fetched done)> fetch;
  std::function<std::string(const std::string& key)> version;  // the URL to fetch for a key; unset: the key

  // For textures that were loaded before: the bytes alone, fetched anew.
  void reload(const std::string& key, int index, Fetched done);

 private:
  void enqueue(const Ref<AssetLoader>& loader);
  void pump();  // starts what may start
  void start(const Ref<AssetLoader>& loader);
  void fetched(const Ref<AssetLoader>& loader, Result<Bytes>& bytes);
  void finish(const Ref<AssetLoader>& loader, const std::string& error);    // "": it is loaded
  static void call(AssetLoader& loader, std::vector<Callback>& callbacks);  // each once

  std::unordered_map<std::string, Ref<AssetLoader>> pool_;
  std::unordered_set<std::string> refused_;  // keys that failed, for good
  std::vector<Ref<AssetLoader>> waits_, loading_;
};
