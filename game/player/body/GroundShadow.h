// A soft shadow under a body. The lamps of large rooms cast none that could be seen, and without one people
// seem to float.
#pragma once

#include "engine/objects/Component.h"

class Animator;
class MeshRenderer;

class GroundShadow : public Component {
    COMPONENT(GroundShadow, Component);

public:
    float strength = 0.75f;
    float fadeHeight = 1.2f; // so high above the ground the body has none

protected:
    void Awake() override;
    void LateUpdate() override;

private:
    Ref<Animator> _animator;
    Ref<MeshRenderer> _renderer;
};
