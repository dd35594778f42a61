#include "game/facility/SplineCordDeformer.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/MeshRenderer.h"
#include "game/player/motor/TetherRope.h"

DESCRIBE_ENUM(SplineCordDeformer::Axis, X, Y, Z)

COMPONENT_CLASS(SplineCordDeformer) {
    type.order = 1; // after the rope has moved
    FIELDS(tetherRope, meshAxis, minPathLength);
}

void SplineCordDeformer::Awake() {
    _renderer = gameObject.Get<MeshRenderer>();
    if (_renderer && _renderer->mesh) _cord.emplace(*_renderer, int(meshAxis));
}

void SplineCordDeformer::LateUpdate() {
    if (!tetherRope || !_cord) return;
    // While the cord is out of view, it is only updated often enough to come into view again.
    constexpr int64_t Seldom = 8; // frames
    if (!_renderer->WasVisible() && (Time::FrameNumber() + InstanceId()) % Seldom != 0) return;
    tetherRope->GetPath(_path);
    for (Vector3& point : _path) point = transform.ToLocalPoint(point);
    if (_cord->LayAlong(_path, minPathLength) || std::exchange(_loggedInvalid, true)) return;
    Vector3 scale = transform.WorldScale();
    LogError("[SplineCordDeformer] '{}': {} (path of {} points, scale ({}, {}, {})); keeping the last shape",
             gameObject.name, _cord->Complaint(), _path.size(), scale.x, scale.y, scale.z);
}
