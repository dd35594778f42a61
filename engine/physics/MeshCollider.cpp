#include "engine/physics/MeshCollider.h"

#include "engine/geometry/Mesh.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/References.h"
#include "engine/physics/Simulation.h"
#include "engine/physics/shapes/MeshShape.h"

COMPONENT_CLASS(MeshCollider) { PRIVATE_FIELDS(mesh, convex); }

void MeshCollider::SetMesh(std::shared_ptr<Mesh> mesh) {
    if (mesh == _mesh) return;
    _mesh = std::move(mesh);
    if (_waiting) return;
    _waiting = true;
    Simulation::Current().waitingMeshes.push_back(*this);
}

void MeshCollider::SetConvex(bool convex) {
    if (convex == _convex) return;
    _convex = convex;
    if (!gameObject.IsTemplate()) Install();
}

void MeshCollider::Install() {
    _waiting = false;
    _cooked = MeshShape::Cook(_mesh, _convex);
    if (!_cooked) return Simulation::Current().Remove(*this);
    ShapeChanged();
    if (IsActive()) Simulation::Current().Add(*this);
}

// The first mesh comes with the object, so nothing has to wait for it. Colliders without one stay away:
// thousands of them at one point would spoil the tree.
void MeshCollider::OnEnable() {
    if (!_cooked && !_waiting) _cooked = MeshShape::Cook(_mesh, _convex);
    if (_cooked) Collider::OnEnable();
}

Shape MeshCollider::ShapeAt(Vector3 position, Quaternion rotation, Vector3 scale) const {
    if (_cooked) return Shape::Of(*_cooked, position, rotation, scale);
    Shape none;
    none.bounds = {position, position};
    if (!_mesh || IsActive()) return none;
    // If disabled from the start, it has no shape yet, but it has bounds.
    const Bounds& box = _mesh->GetBounds();
    none.bounds = Convex::Box(position + rotation * (box.Center() * scale), rotation, box.Extents() * scale)
                      .GetBounds();
    return none;
}
