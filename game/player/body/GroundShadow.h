// A soft shadow under something that moves: a body, a cart, a robot. The lamps of large rooms cast none that could be
// seen, and without one it seems to float. At a scale of 1 it is as large as a body's, 1.5 m across.
#pragma once

#include "engine/objects/Component.h"

class Animator;
class MeshRenderer;

class GroundShadow : public Component {
    COMPONENT(GroundShadow, Component);

public:
    float strength = 0.75f;
    float standing = 1; // how high above the ground a body's hips are at most, or else the parent's origin
    float fadeHeight = 1.2f; // so much higher it has none

protected:
    void Awake() override;
    void LateUpdate() override;

private:
    Ref<Animator> _animator;
    Ref<MeshRenderer> _renderer;
};
