// The chicken, well done. Players carry it to the chicken box, where it flies into the crate by itself.
#pragma once

#include "game/player/items/HeldItem.h"

class CookedChicken : public HeldItem {
    COMPONENT(CookedChicken, HeldItem);

public:
    const Transform* Model() const;
    bool SavePersisted() const override { return false; }
    void GetItemAttributes(std::vector<ItemAttribute>&) const override {}
    void OnPickUp() override;

    // On the server, once each. It shrinks on its way, and disappears once packed.
    void ServerBeginPack(float flightDuration, float endScale);
    void ServerFinishPack();

protected:
    void Awake() override;
    void OnServerStart() override;
    void Update() override;

private:
    void RpcBeginPack(Vector3 position, Quaternion rotation, float flightDuration, float endScale);
    void RpcHide();
    Routine Shrink(float flightDuration, float endScale);
    Routine Vanish();

    // Set by the template
    Ref<GameObject> model;
    float packLinger = 0.5f;
    bool _packing = false, _packed = false;
    RoutineHandle _shrinking;
};
