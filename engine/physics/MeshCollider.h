// A mesh as a collider: its one-sided triangles, or their convex hull. Only a hull can be part of a body that
// the simulation moves.
//
// An assigned mesh takes effect before the next physics step or after LateUpdate, whichever comes first;
// until then the old shape stays. Assigning the same mesh again does nothing, even if it has been rebuilt:
// assign null first. To relieve the main thread, call MeshShape::Cook on a worker and keep the result until
// then.
#pragma once

#include "engine/physics/Collider.h"

#include <memory>

class Mesh;

class MeshCollider : public Collider {
    COMPONENT(MeshCollider, Collider);

public:
    const std::shared_ptr<Mesh>& GetMesh() const { return _mesh; }
    void SetMesh(std::shared_ptr<Mesh> mesh);

    bool IsConvex() const { return _convex; }
    void SetConvex(bool convex); // takes effect at once

protected:
    void OnEnable() override;
    Shape ShapeAt(Vector3 position, Quaternion rotation, Vector3 scale) const override;

private:
    friend class Simulation;
    void Install();

    std::shared_ptr<Mesh> _mesh;
    bool _convex = false;
    bool _waiting = false;
    std::shared_ptr<const MeshShape> _cooked;
};
