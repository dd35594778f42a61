// A mesh while it is being put together: posed, bent and joined, until Finish turns it into a mesh.
#pragma once

#include "engine/geometry/Mesh.h"

#include <functional>

struct Facets;

class Model {
public:
    struct Vertex {
        Vector3 position, normal;
        Vector2 uv;
        Color color;
        int boneSet = 0; // see Skin
        BoneWeights bones;
    };
    struct Triangle {
        uint32_t corners[3];
        int material;
    };
    std::vector<Vertex> vertices;
    std::vector<Triangle> triangles;
    std::vector<MeshBox> boxes;

    Model() = default;
    // Faces that meet at less than `crease` degrees are shaded as one surface.
    Model(const Facets& facets, float crease, Color color, int material);

    void Append(const Model& other);
    void Move(Vector3 position, Quaternion rotation, Vector3 scale);
    void Mirror(int axis);
    // Moves every point by a smooth function; normals follow. Boxes stay.
    void Deform(const std::function<Vector3(Vector3)>& function);

    Bounds GetBounds() const;
    // One part for each material in use, in the order of `materials`.
    std::shared_ptr<Mesh> Finish(const std::vector<std::string>& materials) const;
};
