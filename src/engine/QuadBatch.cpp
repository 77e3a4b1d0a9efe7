#include "engine/QuadBatch.h"

#include <algorithm>
#include <cstring>

#include "engine/Instance3D.h"

namespace {
constexpr const char* vertex = R"(
out vec2 uv;
out vec4 tint;
out vec4 flags;
void main() {
  gl_Position = transform(0, vec4(a0.xy, 0.0, 1.0));
  uv = a1.xy;
  tint = a2;
  flags = a3;
})";

constexpr const char* image = R"(
in vec2 uv;
in vec4 tint;
in vec4 flags;
void main() {
  vec4 texel = texture(s0, uv);
  vec4 c = vec4(mix(texel.rgb, texel.rrr, flags.x), texel.a) * tint;
  color = vec4(c.rgb * c.a, c.a);
})";

// Two glyphs share a place in the atlas, one in green (coverage) and blue (ink), one in alpha and red.
constexpr const char* text = R"(
in vec2 uv;
in vec4 tint;
in vec4 flags;
float cover(float x, float y) {
  vec4 texel = texture(s0, uv + vec2(x, y)) * flags;
  return texel.g + texel.a;
}
void main() {
  vec4 texel = texture(s0, uv) * flags;
  float ink = texel.r + texel.b;
  if (ink > 0.5) ink = 1.0;
  vec4 c = vec4(ink, ink, ink, texel.g + texel.a) * tint;
  float dx = dFdx(uv.x), dy = dFdy(uv.y);
  float around = max(max(cover(dx, 0.0), cover(-dx, 0.0)), max(cover(0.0, dy), cover(0.0, -dy)));
  c = mix(c, vec4(0.2, 0.2, 0.2, 1.0), around * (1.0 - c.a));
  color = vec4(c.rgb * c.a, c.a);
})";

constexpr const char* outlined = R"(
in vec2 uv;
in vec4 tint;
in vec4 flags;
vec4 near(vec2 way) {
  return texture(s0, clamp(uv + way / vec2(textureSize(s0, 0)), fc[0].zw, fc[0].zw + fc[0].xy));
}
void main() {
  vec4 texel = texture(s0, uv);
  float around = max(max(near(vec2(2.0, 0.0)).a, near(vec2(-2.0, 0.0)).a),
                     max(near(vec2(0.0, 2.0)).a, near(vec2(0.0, -2.0)).a));
  vec4 c = mix(texel, flags, around * (1.0 - texel.a)) * tint;
  color = vec4(c.rgb * c.a, c.a);
})";

constexpr int restFrames = 2;  // that a buffer waits until the device is sure to have drawn with it
}  // namespace

bool QuadBatch::begin(TextureSet& texture, const Style& style) {
  flush();
  texture_ = nullptr;
  if (!texture.update(*Instance3D::current)) return false;
  texture_ = &texture;
  style_ = style;
  if (vertices_.empty()) vertices_.resize(4 * most);
  return true;
}

QuadVertex* QuadBatch::addOutlined(TextureSet& texture, const std::array<float, 4>& window,
                                   const Style& style) {
  if (window != window_) flush(), texture_ = nullptr;
  window_ = window;
  Style outlined = style;
  outlined.look = QuadLook::outlined;
  return add(texture, outlined);
}

void QuadBatch::flush() {
  if (!count_) return;
  Instance3D& instance = *Instance3D::current;
  static constexpr const char* fragments[] = {image, text, outlined};
  Ref<ProgramSet>& set = programs_[int(style_.look)];
  if (!set) set = make<ProgramSet>(vertex, fragments[int(style_.look)]);
  if (GpuId program = set->update(instance)) {
    if (!indices_) {
      std::vector<uint16_t> data;
      for (int i = 0; i < 4 * most; i += 4)
        for (int corner : {0, 1, 2, 2, 1, 3}) data.push_back(uint16_t(i + corner));
      indices_ = make<IndexBufferSet>(std::move(data));
    }
    if (slot_ == slots_.size()) slots_.emplace_back();
    GpuId buffer = upload(slots_[slot_++]);

    instance.setProgram(program);
    // The looks give colours that are multiplied by their alpha already.
    instance.setBlend(style_.blend == Blend::layer ? Blend::layer2 : style_.blend);
    instance.setCulling(Cull::none);
    instance.setDepthTest(false, Compare::always);
    instance.setVertexConstants(0, instance.camera->viewProjection());
    if (style_.look == QuadLook::outlined) instance.setFragmentConstants(0, window_.data());
    texture_->bind(instance, 0, style_.sampling);
    constexpr int stride = sizeof(QuadVertex);
    instance.setVertexBuffer(0, buffer, VertexFormat::float2, offsetof(QuadVertex, x), stride);
    instance.setVertexBuffer(1, buffer, VertexFormat::float2, offsetof(QuadVertex, u), stride);
    instance.setVertexBuffer(2, buffer, VertexFormat::bytes4, offsetof(QuadVertex, color), stride);
    instance.setVertexBuffer(3, buffer, VertexFormat::bytes4, offsetof(QuadVertex, flags), stride);
    indices_->numTriangles = 2 * count_;
    indices_->draw(instance);
  }
  count_ = 0;
}

GpuId QuadBatch::upload(Slot& slot) {
  Instance3D& instance = *Instance3D::current;
  Gpu& gpu = *instance.gpu;
  size_t vertices = 4 * size_t(count_), size = vertices * sizeof(QuadVertex);
  bool alive = gpu.alive(slot.buffer);
  if (alive && slot.vertices.size() == vertices && !std::memcmp(slot.vertices.data(), vertices_.data(), size))
    return slot.buffer;

  slot.vertices.assign(vertices_.begin(), vertices_.begin() + ptrdiff_t(vertices));
  if (alive) spares_.push_back({slot.buffer, slot.size, instance.frameCounter});
  auto fits = [&](const Spare& spare) {
    return spare.size >= size && spare.size <= 4 * size && instance.frameCounter - spare.frame >= restFrames;
  };
  auto spare = std::find_if(spares_.begin(), spares_.end(), fits);
  if (spare != spares_.end() && gpu.alive(spare->buffer)) {
    slot.buffer = spare->buffer, slot.size = spare->size;
    spares_.erase(spare);
  } else {
    slot.size = size_t(MathUtil::getNextPow2(int(size)));
    slot.buffer = gpu.createBuffer(slot.size, false, true);
  }
  gpu.uploadBuffer(slot.buffer, {reinterpret_cast<const uint8_t*>(slot.vertices.data()), size});
  return slot.buffer;
}

void QuadBatch::purge() {
  Instance3D& instance = *Instance3D::current;
  for (const Slot& slot : slots_) instance.destroy(slot.buffer);
  for (const Spare& spare : spares_) instance.destroy(spare.buffer);
  slots_.clear();
  spares_.clear();
}

uint32_t QuadBatch::color(float red, float green, float blue, float alpha) {
  auto byte = [](float value) { return uint32_t(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f); };
  return byte(red) | byte(green) << 8 | byte(blue) << 16 | byte(alpha) << 24;
}

void QuadBatch::place(QuadVertex* quad, const Matrix4& world, const Rect& rect) {
  const auto& m = world.m;
  auto x = float(rect.x), y = float(rect.y), width = float(rect.width), height = float(rect.height);
  float left = x * m[0] + y * m[4] + m[12], top = x * m[1] + y * m[5] + m[13];
  float acrossX = width * m[0], acrossY = width * m[1], downX = height * m[4], downY = height * m[5];
  quad[0].x = left, quad[0].y = top;
  quad[1].x = left + acrossX, quad[1].y = top + acrossY;
  quad[2].x = left + downX, quad[2].y = top + downY;
  quad[3].x = left + acrossX + downX, quad[3].y = top + acrossY + downY;
}

void QuadBatch::window(QuadVertex* quad, float uScale, float vScale, float uOffset, float vOffset) {
  quad[0].u = quad[2].u = uOffset;
  quad[1].u = quad[3].u = uOffset + uScale;
  quad[0].v = quad[1].v = vOffset;
  quad[2].v = quad[3].v = vOffset + vScale;
}

void QuadBatch::paint(QuadVertex* quad, uint32_t color, uint32_t flags) {
  for (int i = 0; i < 4; ++i) quad[i].color = color, quad[i].flags = flags;
}
