// The surface of a part of the tunnels' earth as a mesh, with a submesh for each type. Can be made on any thread.
#pragma once

#include "engine/math/Vector.h"

#include <memory>

class Mesh;
struct TunnelField;

// For the cells between two samples
std::shared_ptr<Mesh> MakeTunnelMesh(const TunnelField& field, Vector3Int first, Vector3Int last,
                                     size_t typeCount);
