// Draws a mesh that bends with bones, which are objects with the names that the mesh has for them. It can
// also have shapes that are blended in by weight.
//
//     "SkinnedMeshRenderer": {"mesh": "Meshes/Crew/Body", "skeleton": "#skeleton"}
#pragma once

#include "engine/render/Renderer.h"

class SkinnedMeshRenderer : public Renderer {
    COMPONENT(SkinnedMeshRenderer, Renderer);

public:
    std::shared_ptr<Mesh> mesh; // can be replaced at any time
    Ref<GameObject> skeleton;   // the bones are below it; null: below this object
    std::vector<float> shapes;  // how much of each blend shape to apply, in percent
    const std::shared_ptr<Mesh>& GetMesh() const override { return mesh; }

    // In the mesh's order; null for any that the skeleton lacks. Works on a template too.
    std::vector<Transform*> Bones() const;

    int FindShape(std::string_view name) const; // -1 for a name that the mesh doesn't have
    float Shape(int index) const { return size_t(index) < shapes.size() ? shapes[size_t(index)] : 0; }
    void SetShape(int index, float weight); // shapes that the mesh doesn't have are ignored

    // The mesh in its current pose, relative to this object.
    void Bake(Mesh& into) const;

    struct Hit {
        Vector3 point, normal; // in the world; the normal faces the ray's origin
        float distance;
        Transform* bone; // the one that moves the hit triangle most; null if there is none
    };
    // The nearest hit of a ray on the mesh in its current pose. Sees both sides.
    bool Raycast(Vector3 origin, Vector3 direction, Hit& hit, float maxDistance = 1e30f) const;

    Bounds WorldBounds() const override;

protected:
    const std::shared_ptr<Mesh>& DrawnMesh() override;
    void FindBones(std::vector<Matrix4>& poses) const override;

private:
    void Bind() const;
    void AddShapes(Mesh& to) const;

    // Found for the current mesh and skeleton.
    mutable std::shared_ptr<Mesh> _boundMesh;
    mutable Ref<GameObject> _boundSkeleton;
    mutable std::vector<Ref<GameObject>> _bones;
    mutable std::vector<Bounds> _boneBoxes; // around everything that each bone moves, in the mesh's space

    std::shared_ptr<Mesh> _shaped; // a copy with the shapes blended in
    std::shared_ptr<Mesh> _shapedFrom;
    std::vector<float> _shapedBy;
};
