// What is drawn of a piece of shell needs fewer triangles than it is cut and dug by: where its surface runs on
// smoothly, corners go. Its outline stays as it is, and so does the width of chipped rims along it.
#pragma once

#include <cstdint>
#include <vector>

class Mesh;

namespace ShellSimplifier {
// The indices for a mesh by ShellMesher, in the same order: surfaces, then walls.
void Simplify(const Mesh& piece, std::vector<uint32_t>& indices);
}
