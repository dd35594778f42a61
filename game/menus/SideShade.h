// Darkness on the left of the screen that thins out to the right, so that texts there can be read.
#pragma once

#include "engine/ui/canvas/Graphic.h"

class SideShade : public Graphic {
    COMPONENT(SideShade, Graphic);

public:
    void Fill(UiMesh& mesh) override;
};
