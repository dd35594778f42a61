// A renderer's mesh as a straight piece of cord, which can be laid along any path: around all corners, without
// twisting. The renderer gets a copy of the mesh for itself.
#pragma once

#include "engine/geometry/Mesh.h"

class MeshRenderer;

class CordMesh {
public:
    // `axis` is the one along which the cord is modelled: 0, 1 or 2 for x, y and z.
    CordMesh(MeshRenderer& renderer, int axis);

    // In the renderer's space. A path shorter than `minLength` presses the rest of the cord together at its end.
    // False when that cannot be drawn: then the last shape stays.
    bool LayAlong(const std::vector<Vector3>& path, float minLength);
    std::string Complaint() const; // which vertex came out wrong

private:
    struct Vertex {  // of the straight cord, and its normal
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
