// A mesh for drawing from so far away that nobody can tell: fewer triangles between the same vertices.
#pragma once

#include <memory>

class Mesh;

// Its surface moves by about `error` at most; it stays as it is where the mesh ends and where colours meet.
// The result can be drawn with the mesh's bones, but has no blend shapes. Null if there are hardly any
// triangles to spare.
std::shared_ptr<Mesh> MakeSimpler(const Mesh& mesh, float error);
