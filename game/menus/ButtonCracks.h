// Cracks that spread over an element from where it was hit, along the outlines of the pieces it will break into.
#pragma once

#include "engine/ui/canvas/Graphic.h"
#include "game/menus/ShardPattern.h"

class ButtonCracks : public Graphic {
    COMPONENT(ButtonCracks, Graphic);

public:
    ShardPattern pattern;
    Vector2 hit;      // relative to the pivot
    float amount = 0; // 0: no cracks, 1: all of them

    void Fill(UiMesh& mesh) override;

protected:
    void Awake() override; // draws behind the words
    uint64_t Look() const override { return LookHash().Add(amount).Add(hit); }
};
