// What is left of a piece that came down: it falls, and shatters where it comes to rest.
#pragma once

#include "engine/objects/Component.h"

class Rigidbody;

class ScaffoldDebris : public Component {
    COMPONENT(ScaffoldDebris, Component);

public:
    void Initialize(GameObject* impactEffect); // shown where it shatters; may be none

protected:
    void FixedUpdate() override;

private:
    void Shatter();

    Ref<GameObject> _impactEffect;
    Ref<Rigidbody> _rb;
    float _settleTimer = 0;
    bool _fell = false, _destroyed = false;
};
