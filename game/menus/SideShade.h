// Darkness on the left of the screen that fades out to the right, so that text there can be read.
#pragma once

#include "engine/ui/canvas/Graphic.h"

class SideShade : public Graphic {
    COMPONENT(SideShade, Graphic);

public:
    void Fill(UiMesh& mesh) override;
};
