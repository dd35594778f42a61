// If the processor draws, small triangles cost as much as large ones. So distant things are drawn with fewer,
// as long as their shape stays accurate to half a pixel.
#pragma once

#include <memory>

class Mesh;
struct Bounds;
struct Matrix4;
struct View;

// What to draw of a mesh in this pose, within this box. Simpler ones are made in the background, for meshes
// that haven't changed for a while.
const std::shared_ptr<Mesh>& SeenFrom(const View& view, const std::shared_ptr<Mesh>& mesh,
                                      const Matrix4& pose, const Bounds& box);
