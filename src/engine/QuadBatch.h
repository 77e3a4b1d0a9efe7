#pragma once
#include <algorithm>
#include <array>
#include <vector>

#include "base/Geometry.h"
#include "engine/IndexBufferSet.h"
#include "engine/Matrix4.h"
#include "engine/ProgramSet.h"
#include "engine/TextureSet.h"

// A corner of a quad, as the device gets it.
struct QuadVertex {
  float x, y;      // in the world: from the upper left corner of the screen, y upward
  float u, v;      // in the texture, v from the top
  uint32_t color;  // QuadBatch::color()
  uint32_t flags;  // what QuadBatch::paint() took, and which of the batch's textures
};

// Everything that consists of textured rectangles: sprites, tiles, texts, bars. Quads that follow each other
// and share blending and sampling are one draw call, whoever adds them, as long as they need no more than
// eight textures; the painter's order stays. A node whose material is a QuadPainter adds its own:
//
//   void Bar::draw(QuadBatch& quads) {
//     QuadVertex* quad = quads.add(*texture, {.blend = blend});
//     if (!quad) return;                                        // the texture is not there yet
//     QuadBatch::place(quad, worldMatrix(), {0, 0, 60, -6});
//     QuadBatch::window(quad, 1, 1, 0, 0);
//     QuadBatch::paint(quad, QuadBatch::color(r, g, b, a));
//   }
//
// A frame that adds what the last one did sends nothing to the device.
class QuadBatch {
 public:
  struct Style {
    Blend blend = Blend::layer2;  // layer is the same here
    Sampling sampling = Sampling::linear;
    bool operator==(const Style&) const = default;
  };

  // What to make of the texels; ordinarily they are multiplied by the colour.
  static constexpr uint32_t gray = 0xFF;  // red stands for green and blue, too
  static constexpr uint32_t lit = 0x80;   // five times as bright
  // A letter of a TextureFormat::glyphs texture, and how dense the dark soft edge around it is.
  static constexpr uint32_t letter(float edge) { return 0xFF00 | uint32_t(edge * 255) << 16; }

  // The four corners of a new quad to fill in, left before right, upper before lower; valid until the next
  // call. Null when the texture cannot be drawn with now.
  QuadVertex* add(TextureSet& texture, const Style& style) {
    if ((&texture != texture_ || style != style_ || count_ == room_) && !begin(texture, style))
      return nullptr;
    QuadVertex* quad = vertices_ + 4 * count_++;
    quad->flags = sampler_;  // paint() gives it to the others
    return quad;
  }
  // An image with an outline of 2 texels around its opaque parts, which never looks outside of this part of
  // the texture. Its flags are the outline's colour, 0xAARRGGBB.
  QuadVertex* addOutlined(TextureSet& texture, const std::array<float, 4>& window, const Style& style);

  // Draws what is waiting. The passes do it before anything else is drawn.
  void flush();
  // What comes now hides the particles that are drawn later, all over its rectangles.
  void setDepthMask(bool depthMask) {
    flush();
    depthMask_ = depthMask;
  }

  // Fill in the corners of a quad, each for itself, so that a material may do its own.
  // The picture's upper left corner comes to (x, y) of the node, the lower right one to (x + width, y +
  // height). Where y grows upward, in the world, the height is negative.
  static void place(QuadVertex* quad, const Matrix4& world, const Rect& rect);
  // The part of the texture: u runs from uOffset to uOffset + uScale.
  static void window(QuadVertex* quad, float uScale, float vScale, float uOffset, float vOffset);
  static void paint(QuadVertex* quad, uint32_t color, uint32_t flags = 0);
  static uint32_t color(float red, float green, float blue, float alpha);

  // What stands upright in the picture of the ground hides whoever is behind it: they only shine through. Of
  // what stands at a place, the texture's green is how much it covers there, and alpha how many pixels
  // further down its foot is.
  struct Cover {
    Ref<TextureSet> texture;
    std::array<float, 4> window;  // from the world to the texture: scale of x and y, then their offsets
  };
  std::optional<Cover> cover;  // for the rest of the frame
  // After paint(): this is somebody whose foot is at that y of the world.
  void stand(QuadVertex* quad, float foot);

  // By the renderer.
  void beginFrame() {
    slot_ = 0;
    cover.reset();
  }
  void purge();  // after each frame: gives back a buffer that is no longer needed

  inline static int mostTextures = 8;  // in a draw call, at most 8; the console tries fewer

 private:
  static constexpr int most = 65536 / 4;

  // What a draw call of the last frame had, for the same call of this one.
  struct Slot {
    std::vector<QuadVertex> corners;
    int count = 0;         // quads that the buffer holds
    bool changed = false;  // since it got them
    GpuId buffer = 0;
    size_t size = 0;
  };
  // Buffers take turns: the device may still read the one of the last frame.
  struct Spare {
    GpuId buffer;
    size_t size;
    int frame;
  };
  bool begin(TextureSet& texture, const Style& style);
  ProgramSet& programSet();
  void makeRoom();                        // for new quads
  void store();                           // the new ones
  GpuId upload(Slot& slot);               // the buffer that holds this batch
  static constexpr int coverSampler = 8;  // behind those of the batch

  const TextureSet* texture_ = nullptr;  // of the last quad
  uint32_t sampler_ = 0;                 // its own, in the highest byte
  Style style_;
  std::array<Ref<TextureSet>, 8> textures_;  // of the batch
  int textureCount_ = 0;
  std::optional<std::array<float, 4>> window_;  // of an outlined quad, which is a batch of its own
  bool covered_ = false;                        // somebody in the batch stands
  bool depthMask_ = false;
  // New quads wait to be compared with the last frame: so few that they are still near the processor. After
  // the first that differs, the others of the batch go to their slot at once.
  static constexpr int few = 32;
  std::array<QuadVertex, 4 * few> waiting_;
  QuadVertex* vertices_ = nullptr;  // where the new ones are, with room for so many
  int room_ = 0;
  int count_ = 0;
  int stored_ = 0;   // those before them, in the slot
  size_t slot_ = 0;  // the next draw call of this frame
  std::vector<Slot> slots_;
  std::vector<Spare> spares_;
  Ref<IndexBufferSet> indices_;
  std::array<Ref<ProgramSet>, 4> programs_;  // for 1, 2, 4 and 8 textures
  Ref<ProgramSet> outlined_, behind_;
};

inline void QuadBatch::place(QuadVertex* quad, const Matrix4& world, const Rect& rect) {
  const auto& m = world.m;
  auto x = float(rect.x), y = float(rect.y), width = float(rect.width), height = float(rect.height);
  float left = x * m[0] + y * m[4] + m[12], top = x * m[1] + y * m[5] + m[13];
  float acrossX = width * m[0], acrossY = width * m[1], downX = height * m[4], downY = height * m[5];
  quad[0].x = left, quad[0].y = top;
  quad[1].x = left + acrossX, quad[1].y = top + acrossY;
  quad[2].x = left + downX, quad[2].y = top + downY;
  quad[3].x = left + acrossX + downX, quad[3].y = top + acrossY + downY;
}

inline void QuadBatch::window(QuadVertex* quad, float uScale, float vScale, float uOffset, float vOffset) {
  quad[0].u = quad[2].u = uOffset;
  quad[1].u = quad[3].u = uOffset + uScale;
  quad[0].v = quad[1].v = vOffset;
  quad[2].v = quad[3].v = vOffset + vScale;
}

inline void QuadBatch::paint(QuadVertex* quad, uint32_t color, uint32_t flags) {
  flags |= quad->flags;
  for (int i = 0; i < 4; ++i) quad[i].color = color, quad[i].flags = flags;
}

inline uint32_t QuadBatch::color(float red, float green, float blue, float alpha) {
  if (int(red == 1) & int(green == 1) & int(blue == 1) & int(alpha == 1)) return 0xFFFFFFFF;
  auto byte = [](float value) { return uint32_t(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f); };
  return byte(red) | byte(green) << 8 | byte(blue) << 16 | byte(alpha) << 24;
}
