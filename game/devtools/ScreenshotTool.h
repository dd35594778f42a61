// Saves a picture of the screen when F11 is pressed.
#pragma once

#include "engine/objects/Component.h"

class ScreenshotTool : public Component {
    COMPONENT(ScreenshotTool, Component);

protected:
    void Update() override;

private:
    void Capture() const;

    int superSize = 1; // this many times the screen's pixels each way
    float delay = 0;
};
