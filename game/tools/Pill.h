// Does something to who swallows it. What, only the server knows.
#pragma once

#include "game/items/HeldItem.h"
#include "game/tools/PillEffect.h"

class Pill : public HeldItem {
    COMPONENT(Pill, HeldItem);

public:
    PillEffect Effect() const { return _effect; }
    void ServerSetEffect(PillEffect effect);
    void ServerSetVariant(int variant); // of its look

protected:
    void OnServerStart() override;
    void OnClientStart() override;

private:
    void OnVariantChanged();

    PillEffect _effect = PillEffect::Placebo;
    bool _effectAssigned = false;
    Sync<int> _variant{this, &Pill::OnVariantChanged};
};
