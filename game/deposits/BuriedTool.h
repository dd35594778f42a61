// A tool that somebody left in the egg. While it is buried, a copy of its meshes lies there, in a hole that fits it;
// set free, it becomes the real tool, worn, also in the hand that pulled it out.
//
// Which tool it is follows from its id, so that all peers and all loads agree.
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

    HeldItem* PickTool(int depositId) const; // a template; none without any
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
    Ref<BoxCollider> fitCollider;         // gets the tool's size
    float wearMin = 0.2f, wearMax = 0.4f; // the share of its life that is left

    Ref<HeldItem> _tool;
    Ref<GameObject> _visual;
};
