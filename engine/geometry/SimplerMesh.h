// What is drawn of a mesh from so far away that nobody can tell: fewer triangles, between the same vertices.
#pragma once

#include <memory>

class Mesh;

// Its surface moves by about `error` at most. Where the mesh ends, and where colours meet, it stays as it is. The
// result can be drawn with the mesh's bones, but has no blend shapes; none if there are hardly any triangles to spare.
std::shared_ptr<Mesh> MakeSimpler(const Mesh& mesh, float error);
