// For developers: an item with a switch and a charge that runs down, whose colour shows its state. Its holder's own
// copy changes at once, the others when the server tells them. Try it after changing how items work.
#pragma once

#include "game/player/items/HeldItem.h"

class Renderer;

class TestItem : public HeldItem {
    COMPONENT(TestItem, HeldItem);

public:
    bool EffectivelyActive() const { return _predicted.value_or(isActive); }
    float Charge() const { return charge; }

    void OnUseStart() override;
    void OnPickUp() override { Forget(); }
    void OnDrop() override { Forget(); }

protected:
    void Awake() override;
    void Update() override;

private:
    void CmdToggle();
    void OnActiveChanged();
    void Forget();
    void ShowColor();

    float drainRate = 0.1f; // per second
    float lowChargeThreshold = 0.3f;

    Sync<bool> isActive{this, &TestItem::OnActiveChanged};
    Sync<float> charge{this, 1, &TestItem::ShowColor};
    std::optional<bool> _predicted; // by the holder, until the server has answered
    Ref<Renderer> _renderer;
    Color _originalColor;
};
