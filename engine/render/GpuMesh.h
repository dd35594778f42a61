// Meshes and instance poses on the device. For the renderer's own files, inside a GpuScope.
#pragma once

#include <cstddef>
#include <cstdint>

class Mesh;

// The poses for the next draws.
void UploadPoses(const void* poses, size_t size);

void DrawMesh(const Mesh& mesh, uint32_t part, uint32_t firstPose, uint32_t poseCount);
