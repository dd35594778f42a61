// The mesh of a piece of shell: a slab with an outer and an inner surface, and walls along its outline. Where
// finer cells of a neighbour put vertices on a side, the piece has them too, so that the shell has no cracks.
//
// Materials read the vertex colours: red is 0 for a large piece and rises as it gets small, green is 1 on
// walls, blue 1 on the inner surface, alpha the scar. Channel 0 has 1 in z at the outline. Channel 2 has the
// direction from the egg's middle for skins, and 1 in w where they show.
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
    std::optional<float> detachedScar; // for pieces off the egg: theirs, whatever the shell's scars are now

    // Any thread may build one while the grid stays as it is.
    std::shared_ptr<Mesh> BuildChunkMesh(std::span<const int> cells, float smallness) const;
    float ComputeChunkArea(std::span<const int> cells) const; // about, of the outer surface
};
