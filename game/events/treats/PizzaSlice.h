// A slice of pizza: each bite leaves less of it.
#pragma once

#include "game/tools/SwingItem.h"

class ParticleSystem;

class PizzaSlice : public SwingItem {
    COMPONENT(PizzaSlice, SwingItem);

public:
    struct SliceVariant {
        Ref<GameObject> root;
        std::vector<Ref<GameObject>> meshStages; // the whole one first
        RECORD(SliceVariant);
    };

    int VariantCount() const { return int(variants.size()); }
    void ServerSetVariant(int now); // also before it is spawned

    void GetItemAttributes(std::vector<ItemAttribute>& attributes) const override;
    void GetActionPrompts(std::vector<std::string>& prompts) const override;
    SaveData GetItemSaveData() const override;
    void ApplyItemSaveData(const SaveData& data) override;

protected:
    void Awake() override;
    void OnServerStart() override;
    void OnClientStart() override { Show(); }
    bool UseHitDetection() const override { return false; }
    void OnSwingPeak() override;

private:
    void CmdBite(Connection& sender);
    void RpcBiteFx();
    Routine Finish();
    void Show();

    // Set by the template.
    int biteCount = 3;
    std::vector<SliceVariant> variants;
    Ref<ParticleSystem> biteParticles;
    Sound biteSound;
    float finishLinger = 0.6f; // from the last bite until it is gone

    Sync<int> variant{this, &PizzaSlice::Show};
    Sync<int> _bites{this, &PizzaSlice::Show};
};
