// Queries on the current peer's navigation mesh. They all work on clients too.
#pragma once

#include "engine/navigation/NavigationMesh.h"

#include <optional>
#include <vector>

struct NavigationPath {
    enum Status : uint8_t { Invalid, Partial, Complete }; // Partial: as close as possible
    Status status = Invalid;
    std::vector<Vector3> corners;

    float Length() const;
};

namespace Navigation {

void SetMesh(std::shared_ptr<const NavigationMesh> mesh);
bool HasMesh();

// Opens or shuts the ground of one of the volumes that the mesh was made with.
void SetPassable(const NavigationVolume& volume, bool passable);
int Changes(); // grows whenever old paths may no longer be the best

// The nearest point of the mesh within the radius.
std::optional<Vector3> Sample(Vector3 point, float radius, uint32_t areas = NavigationMesh::AllAreas);

// Goes straight over the mesh. Returns where the mesh ends before `to`, or nothing if the way is free.
std::optional<Vector3> Raycast(Vector3 from, Vector3 to, uint32_t areas = NavigationMesh::AllAreas);

// The whole path at once. False if there is none at all.
bool FindPath(Vector3 from, Vector3 to, uint32_t areas, NavigationPath& path);

// Where a walk from a point on the mesh by the displacement ends, sliding along the mesh's edges.
Vector3 MoveAlong(Vector3 from, Vector3 displacement, uint32_t areas = NavigationMesh::AllAreas);
}
