// The real egg's shape as a net of lines: rings and meridians.
#pragma once

#include "engine/objects/Component.h"

class EggWireframeMeshGenerator : public Component {
    COMPONENT(EggWireframeMeshGenerator, Component);

protected:
    void Start() override;

private:
    int rings = 10, segments = 18;
};
