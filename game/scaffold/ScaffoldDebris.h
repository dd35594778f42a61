// The remains of a piece that came down: they fall, and shatter where they come to rest.
#pragma once

#include "engine/objects/Component.h"

class Rigidbody;

class ScaffoldDebris : public Component {
    COMPONENT(ScaffoldDebris, Component);

public:
    void Initialize(GameObject* impactEffect); // shown where it shatters; can be null

protected:
    void FixedUpdate() override;

private:
    void Shatter();

    Ref<GameObject> _impactEffect;
    Ref<Rigidbody> _rb;
    float _settleTimer = 0;
    bool _fell = false, _destroyed = false;
};
