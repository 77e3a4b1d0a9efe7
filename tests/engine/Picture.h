#pragma once
#include "engine/BasicEngine3D.h"

// A textured rectangle, the simplest thing that can be drawn.
class Picture : public GameObject3D {
 public:
  Picture(Ref<TextureSet> texture, Rect rect = {0, 0, 32, 32}, QuadBatch::Style style = {})
      : texture(std::move(texture)), rect(rect), style(style) {
    static const auto painter = make<Material>();
    drawable = Drawable3D::DEF;
    material = painter;
  }

  Ref<TextureSet> texture;
  Rect rect;
  QuadBatch::Style style;
  uint32_t flags = 0;

 private:
  struct Material : MaterialBase {
    Material() { quads = true; }
    void draw(Node3D* node, BasicPass3D& pass) override {
      auto& picture = static_cast<Picture&>(*node);
      QuadVertex* quad = picture.style.look == QuadLook::outlined
                             ? pass.quads.addOutlined(*picture.texture, {1, 1, 0, 0}, picture.style)
                             : pass.quads.add(*picture.texture, picture.style);
      if (!quad) return;
      QuadBatch::place(quad, node->worldMatrix(), picture.rect);
      QuadBatch::window(quad, 1, 1, 0, 0);
      QuadBatch::paint(quad, QuadBatch::color(node->r, node->g, node->b, node->a), picture.flags);
    }
  };
};
