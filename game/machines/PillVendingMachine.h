// Sells one pill for each inserted badge. The shelf shows what a pill looks like, but not what it does. It is
// refilled every night.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Routine.h"
#include "game/audio/SoundFX.h"
#include "game/player/pills/PillEffect.h"

class BadgeReader;
class LocalizedText;
class Pill;
class PillVisual;
class Player;
class PlayerController;

struct PillShelfSlot {
    Ref<GameObject> shelfProp; // visible while the slot has its pill
    Ref<PillVisual> shelfVisual;
    Ref<GameObject> dispensePoint; // the pill comes out along its forward axis
    RECORD(PillShelfSlot);
};

struct PillEffectWeight {
    PillEffect effect = PillEffect::Placebo;
    float weight = 1;
    RECORD(PillEffectWeight);
};

class PillVendingMachine : public NetworkComponent {
    COMPONENT(PillVendingMachine, NetworkComponent);

public:
    const Pill* PillTemplate() const { return _pillTemplate.Get(); }

    // On the server.
    static void ServerRestockAll();
    void ServerConfigureFreePill(Pill& pill); // like one that could have been sold

protected:
    void Awake() override;
    void OnServerStart() override { ServerRestock(); }
    void OnClientStart() override;

private:
    void ServerRestock();
    void ServerServeBadge();
    void ServerTryDispense(PlayerController& buyer);
    void ServerRefuse(const std::string& key);
    void ServerSpawnPill(size_t slot);
    PillEffect RollEffect() const;
    int VariantOf(size_t slot) const;
    Routine ShowDispensing();
    Routine ShowTempStatus(std::string key);

    void RpcDispenseFx();
    void ApplyShelf();
    void ApplyStatus();

    // Set by the template.
    Ref<BadgeReader> _badgeReader;
    Ref<Pill> _pillTemplate;
    std::vector<PillShelfSlot> _slots; // sold in order
    std::vector<PillEffectWeight> _effectWeights;
    int _priceCents = 2000;
    float _dispenseForce = 2.5f, _dispenseTorque = 0.5f; // impulses
    float _dispensingDisplayDuration = 2.5f, _tempStatusDuration = 3;
    Ref<LocalizedText> _descriptionText, _statusText;
    Sound _dispenseSound;

    Sync<int> _stock{this, &PillVendingMachine::ApplyShelf};
    Sync<bool> _dispensing{this, &PillVendingMachine::ApplyStatus};
    Sync<int> _variantSeed{this, &PillVendingMachine::ApplyShelf};
    Sync<std::string> _tempStatusKey{this, &PillVendingMachine::ApplyStatus};

    Ref<Player> _lastServed; // until the badge is removed
    RoutineHandle _showDispensing, _showTempStatus;
};
