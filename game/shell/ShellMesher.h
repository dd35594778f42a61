// The mesh of a piece of shell: a slab with an outer and an inner surface, and walls along its outline. Where a
// neighbour's finer cells have vertices on a side, the piece has them too, so that the shell has no cracks.
//
// Materials read the vertex colours: red is 0 for a large piece and rises as pieces get smaller, green is 1 on walls,
// blue is 1 on the inner surface, alpha is the scar. In channel 0, z is 1 at the outline. Channel 2 has the direction
// from the egg's middle for skins, with w = 1 where they show.
//
// Walls come last, each with four vertices and two triangles of its own that begin with its outer points.
#pragma once

#include <memory>
#include <optional>
#include <span>

class EggMeshGenerator;
class Mesh;
class ShellGrid;

struct ShellMesher {
    const ShellGrid& grid;
    const EggMeshGenerator& egg;
    float scarProudOffset = 0.06f;     // how far scars stand out
    std::optional<float> detachedScar; // for pieces off the egg, whatever the shell's scars are now

    // Any thread can build one as long as the grid doesn't change.
    std::shared_ptr<Mesh> BuildChunkMesh(std::span<const int> cells, float smallness) const;
    float ComputeChunkArea(std::span<const int> cells) const; // approximate area of the outer surface
};
