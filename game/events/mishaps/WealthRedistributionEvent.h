// Sets everybody's balance to the crew's average.
#pragma once

#include "engine/objects/Routine.h"
#include "game/events/WorldEvent.h"

// Runs its work as a routine from the server's begin, after a pause of applyDelaySeconds. Ending
// the event stops that routine, so an end during the pause leaves the balances untouched. A gap
// below minimumSpreadCents keeps the event from running.
class WealthRedistributionEvent : public WorldEvent {
    COMPONENT(WealthRedistributionEvent, WorldEvent);

public:
    bool ServerCanRun() const override;

protected:
    std::string BeginAnnouncementId() const override { return "WealthRedistribution"; }
    bool ReadsAsHazard() const override { return false; }
    void OnServerBegin() override { StartRoutine(RedistributeLater()); }
    void OnServerEnd() override { StopRoutines(); }

private:
    Routine RedistributeLater();
    void Redistribute() const;

    float applyDelaySeconds = 4; // after the announcement
    int minimumSpreadCents = 5000;
    std::string transactionReasonKey = "Reason_Wealth_Redistribution";
};
