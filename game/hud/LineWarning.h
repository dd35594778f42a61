// Tells players who have heard nothing from the host for a while that the line is bad.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class CanvasGroup;

class LineWarning : public Component {
    COMPONENT(LineWarning, Component);

public:
    Ref<CanvasGroup> canvasGroup;
    float silence = 3, fadeSeconds = 0.3f;

protected:
    void Update() override;
};
