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

constexpr int least = 16;      // quads that there is room for at first
constexpr int restFrames = 2;  // that a buffer waits until the device is sure to have drawn with it
}  // namespace

bool QuadBatch::begin(TextureSet& texture, const Style& style) {
  if (&texture != texture_ || style != style_ || count_ == most) {
    flush();
    texture_ = nullptr;
    if (!texture.update(*Instance3D::current)) return false;
    texture_ = &texture;
    style_ = style;
  }
  if (slot_ == slots_.size()) slots_.emplace_back();
  std::vector<QuadVertex>& vertices = slots_[slot_].vertices;
  if (4 * size_t(count_) == vertices.size())
    vertices.resize(std::max<size_t>(4 * least, 2 * vertices.size()));
  vertices_ = vertices.data();
  room_ = int(vertices.size() / 4);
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
  count_ = room_ = 0;
}

GpuId QuadBatch::upload(Slot& slot) {
  Instance3D& instance = *Instance3D::current;
  Gpu& gpu = *instance.gpu;
  size_t size = 4 * size_t(count_) * sizeof(QuadVertex);
  bool alive = gpu.alive(slot.buffer);
  if (alive && slot.count == count_ && !std::memcmp(slot.drawn.data(), slot.vertices.data(), size))
    return slot.buffer;

  std::swap(slot.drawn, slot.vertices);
  slot.count = count_;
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
  gpu.uploadBuffer(slot.buffer, {reinterpret_cast<const uint8_t*>(slot.drawn.data()), size});
  return slot.buffer;
}

void QuadBatch::purge() {
  Instance3D& instance = *Instance3D::current;
  for (const Slot& slot : slots_) instance.destroy(slot.buffer);
  for (const Spare& spare : spares_) instance.destroy(spare.buffer);
  slots_.clear();
  spares_.clear();
}
