// Triangles or lines as plain arrays that stay readable. Renderer and physics prepare a mesh for themselves
// when they first need it, and again after Changed().
#pragma once

#include "engine/base/Counted.h"
#include "engine/math/Matrix.h"
#include "engine/math/Shapes.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class Json;

struct SubMesh {
    enum Topology : uint8_t { Triangles, Lines };
    uint32_t firstIndex = 0, indexCount = 0;
    Topology topology = Triangles;
    std::string material; // path of the material it is meant for; renderers can name their own
};

// A joint of the skeleton that a mesh was made for, in the mesh's own pose.
struct MeshBone {
    std::string name;
    int parent = -1;
    Vector3 position;
    Quaternion rotation;
};

// A solid that stands in for a part of a mesh in physics.
struct MeshBox {
    Vector3 center, size;
    Quaternion rotation;
};

// Up to four bones that move one vertex.
struct BoneWeights {
    uint16_t bones[4] = {0, 0, 0, 0};
    float weights[4] = {1, 0, 0, 0};
};

struct BlendShape {
    std::string name;
    std::vector<Vector3> positions, normals; // added to each vertex at full weight
};

class Mesh : public Counted<Mesh> {
public:
    std::string name;

    // A triangle a, b, c faces along (b - a) x (c - a). Arrays other than positions may be empty.
    std::vector<Vector3> positions;
    std::vector<Vector3> normals;
    std::vector<Vector4> tangents;
    std::vector<Vector4> uv[4]; // channels that use two floats leave z and w at 0
    std::vector<Color> colors;
    std::vector<uint32_t> indices;
    std::vector<SubMesh> subMeshes; // empty: all indices form one part made of triangles

    std::vector<BoneWeights> boneWeights;
    std::vector<MeshBone> bones;
    std::vector<Matrix4> bindPoses; // from mesh space into each bone's space
    std::vector<BlendShape> blendShapes;

    std::vector<MeshBox> boxes; // the solid parts of it, where boxes suit them better than triangles

    // Call it when the arrays have changed: it informs all users and recomputes the vertices' bounding box.
    void Changed();
    uint32_t Version() const { return _version; }
    const Bounds& GetBounds() const { return _bounds; }

    mutable std::shared_ptr<void> onGpu;    // the renderer's copy
    mutable std::shared_ptr<void> fromAfar; // and its simpler ones

    void RecalculateNormals();

    // Adds `other`, moved by `pose`, at the end: into one part, or as parts of its own.
    void Append(const Mesh& other, const Matrix4& pose, bool keepSubMeshes = false);

private:
    Bounds _bounds;
    uint32_t _version = 1;
};

// A mesh by its path, "Meshes/Bed", or from an inline description; ShapeReader.h explains how to write one.
// Equal sources give the same mesh in all peers, so it must not be changed.
std::shared_ptr<Mesh> LoadAsset(const Json& source, const Mesh*);
