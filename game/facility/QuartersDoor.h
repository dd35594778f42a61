// The door to a crew member's room: two panels that slide apart for a badge. The reader outside only accepts the
// owner's; the one inside accepts any, so that nobody is locked in. The door closes by itself, once nobody is
// standing in it and the badge has been removed.
#pragma once

#include "engine/math/Curve.h"
#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "engine/objects/Routine.h"
#include "game/audio/SoundFX.h"

class BadgeReader;
class Collider;

class QuartersDoor : public NetworkComponent {
    COMPONENT(QuartersDoor, NetworkComponent);

public:
    int AssignedPlayerIndex() const { return _assignedPlayerIndex; }
    void SetAssignedPlayerIndex(int index) { _assignedPlayerIndex = index; }
    bool IsOpen() const { return _isOpen; }
    Event<bool> OnOpenStateChanged; // on every peer

    // On the server.
    void ServerOpen();
    void ServerClose();

protected:
    void Awake() override;
    void OnServerReload() override {} // it closes on its own
    void OnClientStart() override;

private:
    void ServerReadBadges();
    void ExplainDenial() const;
    bool HoldsOpeningBadge() const;
    Routine AutoClose();

    void RpcSlide(bool open);
    void MovePanels(bool open);
    void ApplyLock();
    void OnIsOpenChanged();
    void ShowWaitTip();

    // Set in the scene.
    Ref<GameObject> _topPanel, _bottomPanel;
    float _topSlideDistance = 1, _bottomSlideDistance = 1;
    float _topOpenDuration = 0.6f, _bottomOpenDuration = 0.6f, _closeDuration = 0.4f;
    Curve _openCurve; // without keys, it eases in and out
    float _openDelay = 0;
    Ref<GameObject> _lockedVisual, _unlockedVisual;
    int _assignedPlayerIndex = -1;
    std::string _accessDeniedKey = "Quarters_AccessDenied";
    Ref<BadgeReader> _outsideBadgeReader, _insideBadgeReader;
    float _autoCloseDelay = 5, _occupancyCheckInterval = 0.25f;
    Ref<Collider> _doorwayCollider;
    Sound _openSound, _closeSound;
    Ref<GameObject> _soundEmitter; // null: the door

    Sync<bool> _isLocked{this, true, &QuartersDoor::ApplyLock};
    Sync<bool> _isOpen{this, &QuartersDoor::OnIsOpenChanged};

    Vector3 _topClosedPos, _bottomClosedPos;
    RoutineHandle _autoClose;
    bool _waitTipShown = false;
};
