// Tells players who are still up after the bell how long it takes until the gas comes, and how many are in bed.
#pragma once

#include "game/hud/SlidingPanel.h"

class UiText;

class BedtimeUI : public SlidingPanel {
    COMPONENT(BedtimeUI, SlidingPanel);

public:
    Ref<UiText> text;

    static std::string Sleepers(); // how many are in bed; empty for a player alone

protected:
    void Update() override;
};
