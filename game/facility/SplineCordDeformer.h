// Draws a rope: bends its object's mesh along the rope's path in each frame.
#pragma once

#include "engine/objects/Component.h"
#include "game/facility/CordMesh.h"

#include <optional>

class MeshRenderer;
class TetherRope;

class SplineCordDeformer : public Component {
    COMPONENT(SplineCordDeformer, Component);

public:
    enum class Axis : int32_t { X, Y, Z };

    Ref<TetherRope> tetherRope;
    Axis meshAxis = Axis::Z; // the axis that the mesh is modelled along
    float minPathLength = 0.3f;

protected:
    void Awake() override;
    void LateUpdate() override;

private:
    Ref<MeshRenderer> _renderer;
    std::optional<CordMesh> _cord;
    std::vector<Vector3> _path;
    bool _loggedInvalid = false;
};
ENUM(SplineCordDeformer::Axis);
