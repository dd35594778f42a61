// Ranks the crew by what they have earned in this world so far.
#pragma once

#include "game/apps/EfficiencyDisplayApp.h"

class BalanceDisplayApp : public EfficiencyDisplayApp {
    COMPONENT(BalanceDisplayApp, EfficiencyDisplayApp);

protected:
    int ServerPointsOf(uint64_t player) const override;
    std::string Figure(int cents) const override;
};
