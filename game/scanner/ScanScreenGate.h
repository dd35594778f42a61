// Shows a scan display's film on the picture beside it. The display films only while a screen is in sight.
#pragma once

#include "game/scanner/EggScanDisplay.h"

class ScanScreenGate : public Component {
    COMPONENT(ScanScreenGate, Component);

protected:
    void Update() override;
    void OnDisable() override;

private:
    EggScanDisplay::Channel channel = EggScanDisplay::Resource;
    float maxViewDistance = 25; // beyond it nobody can make anything out
};
