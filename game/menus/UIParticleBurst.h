// A puff of small squares over the user interface.
#pragma once

#include "game/menus/FlyingParts.h"

class UIParticleBurst : public FlyingParts {
    COMPONENT(UIParticleBurst, FlyingParts);

public:
    int countMin = 8, countMax = 14;
    float sizeMin = 3, sizeMax = 7; // half a side, in units
    float speedMin = 200, speedMax = 600, upBias = 250;
    float directionBiasY = 1; // 1: all start upwards, -1: downwards, 0: anywhere
    float dragMin = 0, dragMax = 0;
    float spin = 360; // degrees a second, either way
    float lifeMin = 0.5f, lifeMax = 0.8f;

    // Over an element, starting from its whole area or from its middle.
    static void Play(const GameObject& original, const RectTransform& element, bool fromAllOfIt);

    void Fill(UiMesh& mesh) override;

private:
    void Begin(Rect area);
    std::vector<float> _sizes;
};
