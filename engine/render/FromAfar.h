// Where the processor draws, small triangles cost as much as large ones. So what is far away is drawn with fewer, as
// long as its shape stays within half a pixel.
#pragma once

#include <memory>

class Mesh;
struct Bounds;
struct Matrix4;
struct View;

// What to draw of a mesh that stands like this, within this box. Simpler ones are made in the background, of meshes
// that have stayed as they are for a while.
const std::shared_ptr<Mesh>& SeenFrom(const View& view, const std::shared_ptr<Mesh>& mesh,
                                      const Matrix4& pose, const Bounds& box);
