// Questions to the navigation mesh of the current peer. All work on clients too.
#pragma once

#include "engine/navigation/NavigationMesh.h"

#include <optional>
#include <vector>

struct NavigationPath {
    enum Status : uint8_t { Invalid, Partial, Complete }; // Partial: as near as one can get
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

// Straight over the mesh: where it ends before `to`, or none when the way is free.
std::optional<Vector3> Raycast(Vector3 from, Vector3 to, uint32_t areas = NavigationMesh::AllAreas);

// The whole path at once. False when there is none at all.
bool FindPath(Vector3 from, Vector3 to, uint32_t areas, NavigationPath& path);

// Where one ends who walks from a point of the mesh by the displacement and slides along its edges.
Vector3 MoveAlong(Vector3 from, Vector3 displacement, uint32_t areas = NavigationMesh::AllAreas);
}
