// Drops goods that were paid for, and gifts: a bulb charges, two doors swing open, and everything that waits falls out,
// one thing after another.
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
    // On the server. `configure` gets the new object before the others see it; `guide` leads players there.
    void ServerDispense(GameObject* original, std::function<void(GameObject&)> configure = {},
                        bool guide = false);
    void ServerLeadHere(); // with a mark, and an open door even if no order has opened it yet
    void ServerDropAll();  // everything still waiting, at once
    bool IsBusy() const { return _routine.IsRunning(); }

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
        float angle = 0; // on its way there, or already there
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
    Ref<GameObject> _spawnPoint;                   // null: the dispenser itself
    float _spawnSpread = 0.05f, _pushSpeed = 2.4f; // metres; m/s, out of the hatch before its doors close
    bool _randomizeRotation = true;
    Ref<WaypointTarget> waypoint;
    std::string doorId; // of the shutter on the way; empty: there isn't one
    float _chargeDuration = 1, _openHoldBeforeDrop = 0.15f, _interItemDelay = 0.35f;
    float _holdBeforeClose = 0.5f, _resetDuration = 0.3f;
    Ref<MeshRenderer> _bulbRenderer;
    std::string _bulbFillProperty = "_Fill";
    Sound _openSound, _closeSound, _conveyorLoopSound;
    float _conveyorStartDelay = 0, _conveyorTailDuration = 2;

    Sync<bool> _isOpen{this}, _bulbFull{this}, _leadsHere{this}; // for joiners

    std::deque<PendingItem> _pending;
    RoutineHandle _routine;
    Tween _conveyorStart, _leadEnd;
    bool _guided = false; // since the dispenser last started

    std::array<Leaf, 2> _leaves{{{.openAngle = 115}, {.openAngle = -115}}};
    SoundHandle _conveyorLoop;
    Tween _conveyorStop, _bulb;
};
