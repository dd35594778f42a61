// Drawing a piece of shell takes fewer triangles than cutting and digging it: where its surface is smooth, corners are
// removed. Its outline stays as it is, and so does the width of chipped rims along it.
#pragma once

#include <cstdint>
#include <vector>

class Mesh;

namespace ShellSimplifier {
// The indices for a mesh made by ShellMesher, in the same order: surfaces, then walls.
void Simplify(const Mesh& piece, std::vector<uint32_t>& indices);
}
