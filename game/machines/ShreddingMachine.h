// Pays for whatever it is fed, and returns nothing. Its rollers turn while somebody is signed in.
//
//     ShreddingMachine.cpp       what is taken, and what it is worth
//     ShreddingMachine_Show.cpp  effects and sounds
#pragma once

#include "engine/objects/Event.h"
#include "game/audio/SoundFX.h"
#include "game/machines/PayingMachine.h"

class ParticleSystem;

class ShreddingMachine : public PayingMachine {
    COMPONENT(ShreddingMachine, PayingMachine);

public:
    // On the server, right before the item is destroyed, with the seller's id or 0.
    static Event<HeldItem&, uint64_t>& ServerItemShredded();

protected:
    bool ServerAccepts(HeldItem& item) override;
    Routine ServerProcess(Ref<HeldItem> item, uint32_t itemNetId, Seller seller) override;
    void OnCardStateChanged() override;
    void Update() override;
    void OnDisable() override;

private:
    void ServerPay(HeldItem& item, const Seller& seller);
    void AwardPayout(HeldItem& item, int payout, const Seller& seller);

    // On every peer. Each moves the item by itself, so that it shakes everywhere.
    void RpcSeizeItem(uint32_t itemNetId, Vector3 dropPosition, Quaternion dropRotation);
    void RpcStartShred(uint32_t itemNetId, std::vector<Color> shredColors);
    void TintChunks(const std::vector<Color>& colors);
    void TurnRollers();
    void Hum();
    void ShowEffects();

    // Set by the template.
    float spinUpSeconds = 1; // how long after a badge is inserted nothing is taken
    Ref<MachineIndicator> _indicator;
    Ref<GameObject> topRoller, bottomRoller;
    float rollerSpeed = 360, rollerAcceleration = 720; // degrees per second
    float shakeMagnitude = 0.015f, shakeFrequency = 30;
    Sound shredSound, idleLoopSound;
    float idleLoopSpinUpPitch = 0.6f;
    std::vector<Ref<ParticleSystem>> shredEffects; // while something is being shredded
    Ref<ParticleSystem> shredChunks;               // in the item's colours
    float chunkColorVariation = 0.25f;

    double _rollersReadyAt = 0;
    float _currentRollerSpeed = 0;
    SoundHandle _hum;
    double _shredEffectsUntil = 0;
    bool _shredEffectsOn = false;
};
