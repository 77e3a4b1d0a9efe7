#pragma once
#include "engine/Drawable3D.h"

// Generated meshes, and the numbers that particles carry. Sizes are half-extents or radii; v = 0 is the top
// row of a texture.
namespace MeshUtils {

// Takes what is given: 3, 2, 3 and 1 numbers a vertex.
Ref<Drawable3D> createDrawable(std::vector<uint16_t> index, std::vector<float> pos, std::vector<float> uv,
                               std::vector<float> norm = {}, std::vector<float> color = {});
Ref<Drawable3D> createPlane(float w, float h);
// Each face has its own corners. `back` turns the triangles, to be seen from inside.
Ref<Drawable3D> createCube(float w, float h, float d, bool back = false);
Ref<Drawable3D> createSphere(int w = 20, int h = 20, float width = 1, float height = 1, float depth = 1);
Ref<Drawable3D> createLine(int w, float width);  // w points along x, nothing else
Ref<Drawable3D> createGrid(int numCols, int numRows, float width, float height);

// So many copies in one mesh, one after the other: positions, texture coordinates, colours and triangles. As
// many as a mesh can hold.
Ref<Drawable3D> mul(const Drawable3D& drawable, int value = 1);

// Random numbers, the same for `step` vertices in a row: four in 0..1; a direction, whose height lies in the
// given range; a direction on a cone about y, or within it.
Ref<VertexBufferSet> computeRandom(const Drawable3D& drawable, int step = 4);
Ref<VertexBufferSet> computeSphereRandom(int len, int step = 4, float rvalsFrom = -1, float rvalsWidth = 2);
Ref<VertexBufferSet> computeConeRandom(int len, float height, bool isRandomDir, int step = 4);

}  // namespace MeshUtils
