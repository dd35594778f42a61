// An egg inside the egg. It bursts after a few strikes, and its contents fly out: other deposits, and worn tools.
#pragma once

#include "game/deposits/StrikeableDeposit.h"

class NestedEgg : public StrikeableDeposit {
    COMPONENT(NestedEgg, StrikeableDeposit);

public:
    struct LootEntry { // one of the two
        std::shared_ptr<TerrainDepositType> deposit;
        Ref<HeldItem> item;
        float weight = 1;
        int minCount = 1, maxCount = 1;
        bool IsUsable() const { return weight > 0 && bool(deposit) != bool(item); }
        RECORD(LootEntry);
    };

    bool CanBeCarried() const override { return false; }
    std::string StrikeTip() const override { return "Tip_NestedEgg"; }

protected:
    int StrikesToBreak() const override { return strikesToBreak; }
    void ServerOnBreak(Connection* striker) override;

private:
    void SpillLoot(Vector3 at) const;
    void SpawnOne(const LootEntry& entry, Vector3 at) const;

    // Set in content
    int strikesToBreak = 4;
    std::string foundAnnouncementId;
    std::vector<LootEntry> loot;
    int minRolls = 1, maxRolls = 3;
    float wearMin = 0.2f, wearMax = 0.6f; // the share of a tool's life that is left
    float spillRadius = 0.25f, spillSpeed = 2.5f, spillUpwardBias = 1;
    float lootMaxDepenetrationSpeed = 1;
};
