#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "base/Geometry.h"
#include "base/Handler.h"
#include "engine/TextureSet.h"

// Borders of a picture that keep their size when it is stretched; all 0: the whole picture stretches.
struct SizeGrid {
  double left = 0, top = 0, right = 0, bottom = 0;
  explicit operator bool() const { return left || top || right || bottom; }
  bool operator==(const SizeGrid&) const = default;
};

// The pictures of the interface. Each is a part of a texture page that it shares with others.
namespace PackMgr {

struct Page {
  std::string key;               // of its texture in the asset queue
  double width = 0, height = 0;  // in the units of the pictures on it
  Ref<TextureSet> texture;       // null until a picture of a page of its own file is shown
};

// Stays where it is for the life of the program; a later pack may change what it says.
struct Picture {
  const Page* page = nullptr;
  Rect rect;       // on the page, in units of the interface
  SizeGrid grid;   // the one it was drawn for
  int states = 0;  // of a button, one below the other; 0: not told
};

// A pack file: pages of textures, and where on them the pictures lie. Later packs replace pictures of earlier
// ones. With a URL the pages' bytes are not kept, but read again when they are needed.
bool addPack(ByteView file, const std::string& name = "_ui", const std::string& url = {});  // false: no pack
inline int packs = 0;  // that were added; what shows a picture looks again after another one

// A picture of its own, under a URL or another key; it serves as a skin as well.
void addBMD(const std::string& key, Bitmap bitmap);
void addTexture(const std::string& key, Ref<TextureSet> texture);

// Decodes pictures before somebody wants to see them, without holding up a frame. Each of the packs is a file
// that IO has loaded and keeps, a list of {name, picture}; from then on the pictures are skins of these
// names, and the packs are let go. Tells once, after the last picture; where there was none, never.
void decode(const std::vector<std::string>& packs, Handler<> done);

// By key ("comp/tips.png"); null when there is none.
const Picture* getAsset(std::string_view key);
// By skin: "png.comp.tips" is the key "comp/tips.png"; whatever has fewer than two dots is a key itself.
const Picture* getSkin(std::string_view skin);

// What is shown for a skin that does not exist: one of the pack's emblems, always the same for a name, else
// "testui".
const Picture* standIn(std::string_view skin);

// Registers "testui" and "white".
void init();

}  // namespace PackMgr
