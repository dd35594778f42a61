// Has an effect on players who swallow it, which only the server knows in advance.
#pragma once

#include "game/player/pills/PillEffect.h"
#include "game/tools/SwingItem.h"

class Pill : public SwingItem {
    COMPONENT(Pill, SwingItem);

public:
    PillEffect Effect() const { return _effect; }
    void ServerSetEffect(PillEffect effect);
    void ServerSetVariant(int variant); // of its look

    bool CanPocket() const override { return !_isSwallowed; }
    bool SavePersisted() const override { return !_isSwallowed && Super::SavePersisted(); }
    bool ShowInfo() const override { return false; }
    void GetItemAttributes(std::vector<ItemAttribute>&) const override {}
    void GetActionPrompts(std::vector<std::string>& prompts) const override;
    SaveData GetItemSaveData() const override;
    void ApplyItemSaveData(const SaveData& data) override;

protected:
    void OnServerStart() override;
    void OnClientStart() override;
    bool UseHitDetection() const override { return false; }
    void OnSwingPeak() override { Send<&Pill::CmdSwallow>(); }

private:
    void CmdSwallow();
    void RpcSwallowFx();
    Routine Finish();
    void OnVariantChanged();

    Ref<GameObject> swallowEffect;
    Sound swallowSound;
    float releaseAfterSwing = 0.15f, finishLinger = 0.4f; // seconds in the hand, and until it disappears

    PillEffect _effect = PillEffect::Placebo;
    bool _effectAssigned = false, _isSwallowed = false; // on the server
    bool _effectShown = false;
    Sync<int> _variant{this, &Pill::OnVariantChanged};
};
