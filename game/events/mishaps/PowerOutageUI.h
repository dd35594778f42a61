// Says when the power comes back. Players who see the lights go out get a moment in the dark first.
#pragma once

#include "game/hud/SlidingPanel.h"

class LocalizedText;

class PowerOutageUI : public SlidingPanel {
    COMPONENT(PowerOutageUI, SlidingPanel);

protected:
    void Update() override;

private:
    // Set by the template
    float appearDelay = 10;
    Ref<LocalizedText> messageText;
    std::string messageKey = "Power_RestoreCountdown"; // {0} is the time left, such as 1:15

    std::optional<double> _showAt; // during an outage
    int _shownSeconds = -1;
};
