#include "Picture.h"
#include "gpu/RecordingGpu.h"
#include "support/support.h"

namespace {

struct Scene : testing::Test {
  Ref<RecordingGpu> gpu = make<RecordingGpu>();
  Ref<BasicEngine3D> engine = make<BasicEngine3D>(gpu);
  Ref<TextureSet> red = make<TextureSet>(Bitmap{1, 1, {255, 0, 0, 255}});
  Ref<TextureSet> blue = make<TextureSet>(Bitmap{1, 1, {0, 0, 255, 255}});

  Ref<Picture> add(Ref<TextureSet> texture, Layer& layer) {
    auto picture = make<Picture>(std::move(texture));
    layer.node->addChild(picture);
    return picture;
  }
  void frame() {
    gpu->clearRecord();
    engine->update();
  }
};

TEST_F(Scene, neighboursThatShareATextureAreOneDraw) {
  for (Ref<TextureSet> texture : {red, red, blue, blue, blue, red}) add(texture, *engine->root3d);
  frame();
  ASSERT_EQ(gpu->draws.size(), 3u);
  EXPECT_EQ(gpu->draws[0].triangles, 4);
  EXPECT_EQ(gpu->draws[1].triangles, 6);
  EXPECT_EQ(gpu->draws[2].triangles, 2);
}

TEST_F(Scene, aSceneThatRestsSendsNothing) {
  auto still = add(red, *engine->root3d);
  auto moving = add(blue, *engine->root3d);
  frame();
  frame();
  EXPECT_EQ(gpu->uploads, 0);
  moving->setX(5);
  frame();
  EXPECT_EQ(gpu->uploads, 1);
}

}  // namespace
