// Hits the piece of shell under the mouse with its left button. For developers.
#pragma once

#include "engine/objects/Component.h"

class Camera;
class EggShellSync;

class EggShellHitTest : public Component {
    COMPONENT(EggShellHitTest, Component);

protected:
    void Awake() override;
    void Update() override;

private:
    Ref<Camera> _camera; // null: the main one
    Ref<EggShellSync> _sync;
    float _weakThreshold = 1;
};
