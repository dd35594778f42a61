// A tool that somebody left in the egg. While it is buried, a copy of its meshes is there, in a hole that fits it; once
// freed, it becomes the real tool, worn, even in the hand that pulled it out.
//
// Its id determines which tool it is, so that all peers and all loads agree.
#pragma once

#include "game/deposits/FreedDeposit.h"

class BoxCollider;

class BuriedTool : public FreedDeposit {
    COMPONENT(BuriedTool, FreedDeposit);

public:
    struct ToolEntry {
        Ref<HeldItem> prefab;
        float weight = 1;
        RECORD(ToolEntry);
    };
    std::vector<ToolEntry> tools;

    HeldItem* PickTool(int depositId) const; // a template; null if there are none
    void GetDepositShape(int depositId, std::vector<CarvePrimitive>& into) const override;
    bool SavePersisted() const override { return false; }
    bool CanSavePersist() const override { return false; }

protected:
    void OnServerStart() override;
    void OnClientStart() override;
    void ServerOnFreed(Vector3 outward, float force) override;

private:
    void BuildVisual();
    HeldItem* ServerSpawnTool();
    Routine ServerSwapInHands();

    // Set in content
    Ref<GameObject> model;                // the copy's parent
    Ref<BoxCollider> fitCollider;         // takes on the tool's size
    float wearMin = 0.2f, wearMax = 0.4f; // the share of its life that is left

    Ref<HeldItem> _tool;
    Ref<GameObject> _visual;
};
