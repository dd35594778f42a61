// Drops what was paid for, and gifts: a bulb charges, two doors swing open, and all that waits falls out, one after
// the other.
//
//     dispenser->ServerDispense(*item.spawnPrefab);
#pragma once

#include "engine/math/Ease.h"
#include "engine/math/Quaternion.h"
#include "engine/net/NetworkComponent.h"
#include "engine/objects/Routine.h"
#include "engine/objects/Tween.h"
#include "game/audio/SoundFX.h"

#include <deque>
#include <functional>

class MeshRenderer;
class WaypointTarget;

class ShopDispenser : public NetworkComponent {
    COMPONENT(ShopDispenser, NetworkComponent);

public:
    // On the server. `configure` sees the new object before the others do; with `guide` players are led there.
    void ServerDispense(GameObject* original, std::function<void(GameObject&)> configure = {},
                        bool guide = false);
    void ServerLeadHere(); // with a mark, and an open door even if no order has opened it yet
    void ServerDropAll();  // at once, what still waits

protected:
    void Awake() override;
    void OnServerReload() override { _pending.clear(); } // and it closes
    void OnClientStart() override;
    void OnDestroy() override;

private:
    struct PendingItem {
        Ref<GameObject> original;
        std::function<void(GameObject&)> configure;
    };
    struct Leaf {
        Ref<GameObject> door;
        float openAngle;
        Quaternion closed;
        float angle = 0; // on its way there, or there
        Tween swing = {};
    };

    Routine Dispense();
    void SpawnNext();
    void Swing(bool open);
    void Turn(Leaf& leaf, float angle);
    void SetBulb(float fill);

    void RpcShowWaypoint();
    void RpcCharge();
    void RpcOpen();
    void RpcClose();
    void RpcResetBulb();
    void RpcStartConveyor();
    void RpcStopConveyor(float delay);

    // Set by the template.
    Ref<GameObject> _leftDoor, _rightDoor;
    float _openDuration = 0.35f, _closeDuration = 0.45f;
    Ease _openEase = Ease::OutBack, _closeEase = Ease::InOutQuad;
    Ref<GameObject> _spawnPoint;                   // none: the dispenser itself
    float _spawnSpread = 0.05f, _pushSpeed = 2.4f; // metres; m/s, out of the hatch: its doors close soon
    bool _randomizeRotation = true;
    Ref<WaypointTarget> waypoint;
    std::string doorId; // of the shutter on the way; empty: there is none
    float _chargeDuration = 1, _openHoldBeforeDrop = 0.15f, _interItemDelay = 0.35f;
    float _holdBeforeClose = 0.5f, _resetDuration = 0.3f;
    Ref<MeshRenderer> _bulbRenderer;
    std::string _bulbFillProperty = "_Fill";
    Sound _openSound, _closeSound, _conveyorLoopSound;
    float _conveyorStartDelay = 0, _conveyorTailDuration = 2;

    Sync<bool> _isOpen{this}, _bulbFull{this}, _leadsHere{this}; // for those who join meanwhile

    std::deque<PendingItem> _pending;
    RoutineHandle _routine;
    Tween _conveyorStart, _leadEnd;
    bool _guided = false; // in this run

    std::array<Leaf, 2> _leaves{{{.openAngle = 115}, {.openAngle = -115}}};
    SoundHandle _conveyorLoop;
    Tween _conveyorStop, _bulb;
};
