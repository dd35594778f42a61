// The mesh in the form of the library that searches it.
#pragma once

#include "engine/navigation/NavigationMesh.h"

#include <recastnavigation/DetourNavMesh.h>

struct NavigationMesh::Data {
    dtNavMesh* mesh = nullptr;

    Data() : mesh(dtAllocNavMesh()) {}
    ~Data() { dtFreeNavMesh(mesh); }
    Data(const Data&) = delete;
};
