// Bends a renderer's mesh, a straight piece of cord, along any path: around all corners, without twisting. The
// renderer gets its own copy of the mesh.
#pragma once

#include "engine/geometry/Mesh.h"

class MeshRenderer;

class CordMesh {
public:
    // `axis` is the axis that the cord is modelled along: 0, 1 or 2 for x, y and z.
    CordMesh(MeshRenderer& renderer, int axis);

    // In the renderer's space. If the path is shorter than `minLength`, the rest of the cord is compressed at its
    // end. Returns false if the result can't be drawn; the previous shape is then kept.
    bool LayAlong(const std::vector<Vector3>& path, float minLength);
    std::string Complaint() const; // which vertex is invalid

private:
    struct Vertex {  // of the straight cord, with its normal
        float share; // of the length
        Vector2 across, normalAcross;
        float normalAlong;
    };
    struct Frame { // at a point of the path
        Vector3 point, tangent, normal;
        float distance = 0; // from the start
    };

    bool LiesThere(const std::vector<Vector3>& path) const;
    void FindFrames(const std::vector<Vector3>& path);
    void Bend(float length);

    std::shared_ptr<Mesh> _mesh;
    std::vector<Vertex> _vertices;
    std::vector<Frame> _frames;
    std::vector<Vector3> _positions, _normals, _shownPath;
};
