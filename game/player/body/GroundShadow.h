// A soft shadow under something that moves: a body, a cart, a robot. The lamps in large rooms don't cast visible
// ones, and without a shadow it seems to float. At a scale of 1 it fits a body, 1.5 m across.
#pragma once

#include "engine/objects/Component.h"

class Animator;
class MeshRenderer;

class GroundShadow : public Component {
    COMPONENT(GroundShadow, Component);

public:
    float strength = 0.75f;
    float standing = 1;      // greatest height of a body's hips, or otherwise the parent's origin
    float fadeHeight = 1.2f; // above `standing`, where the shadow is gone

protected:
    void Awake() override;
    void LateUpdate() override;

private:
    Ref<Animator> _animator;
    Ref<MeshRenderer> _renderer;
};
