// A soft shadow under something that is lying around and can be picked up: a tool, a piece of shell. It takes the
// thing's own shape, however it lies. All shadows are drawn at once, so there can be thousands.
#pragma once

#include "engine/math/Matrix.h"
#include "engine/objects/Component.h"
#include "engine/render/Swarm.h"

class Mesh;
class Renderer;

class LyingShadow : public Component {
    COMPONENT(LyingShadow, Component);

public:
    static void EnsureOn(GameObject& thing); // unless it has one

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;

private:
    friend struct LyingShadows;
    void Weigh(const Mesh& mesh);
    void LookBelow();

    Ref<Renderer> _thing;
    const Mesh* _weighed = nullptr; // for which these say how its surface spreads:
    Vector3 _middle, _spread[3];    // the mean, and the rows of the covariance

    Matrix4 _seenAt; // where it was when last looked at
    InstancePose _pose;
    float _strength = 0;
    size_t _index = 0; // among all
};
