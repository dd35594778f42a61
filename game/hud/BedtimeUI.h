// Tells whoever is still up after the bell how long it takes until the gas comes.
#pragma once

#include "game/hud/SlidingPanel.h"

class UiText;

class BedtimeUI : public SlidingPanel {
    COMPONENT(BedtimeUI, SlidingPanel);

public:
    Ref<UiText> gasText;

protected:
    void Update() override;
};
