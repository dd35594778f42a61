// An audit: the crew must earn more than its shift so far suggests. It is rewarded with pills, or put to bed early.
#pragma once

#include "game/events/objectives/GoalEvent.h"

class PillVendingMachine;
class ShopDispenser;

class HappyHourEvent : public GoalEvent {
    COMPONENT(HappyHourEvent, GoalEvent);

public:
    HappyHourEvent();
    bool ServerCanRun() const override;
    std::string FailedKey() const override;

protected:
    std::string Amount(int cents) const override;
    void Awake() override;
    void OnServerDayStart() override;
    void OnServerBegin() override;
    void ServerTick() override;

private:
    void CountPayment(int cents, const std::string& reason);
    int ComputeTarget() const;
    void ServerPass();
    void ServerReward();
    int PillCount() const;
    void DispensePills(int count);
    void ServerFail();

    // Set in the scene
    bool endOnTargetMet = true;
    int marginPercent = 50; // above what the shift would bring anyway
    std::vector<std::string> qualifyingReasons{"Reason_Deposit_Payout", "Reason_Shredder_Payout"};
    int minimumCentsPerPlayer = 1000;
    int minimumShiftCentsPerPlayer = 2500; // earned that day; with less, there is no audit
    int roundToCents = 100;
    Ref<ShopDispenser> dispenser;
    Ref<PillVendingMachine> pillMachine;
    int pillsPerPlayer = 1, maxPills = 6;
    float correctionGasSeconds = 8; // from the verdict to the gas
    bool chargeSleepAidFee = false;
    std::string passAnnouncement = "HappyHourPass", rewardAnnouncement = "HappyHourKit",
                failAnnouncement = "HappyHourFail";

    // On the server
    int _shiftCents = 0;
    float _shiftStartMinutes = 0;
};
