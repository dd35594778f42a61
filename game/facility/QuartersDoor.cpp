#include "game/facility/QuartersDoor.h"

#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/objects/Tween.h"
#include "engine/physics/Collider.h"
#include "game/day/Day.h"
#include "game/facility/BadgeReader.h"
#include "game/facility/Doorway.h"
#include "game/notices/Tips.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"

COMPONENT_CLASS(QuartersDoor) {
    PRIVATE_FIELDS(topPanel, bottomPanel, topSlideDistance, bottomSlideDistance, topOpenDuration,
                   bottomOpenDuration, closeDuration, openCurve, openDelay, lockedVisual, unlockedVisual,
                   assignedPlayerIndex, accessDeniedKey, outsideBadgeReader, insideBadgeReader,
                   autoCloseDelay, occupancyCheckInterval, doorwayCollider, openSound, closeSound,
                   soundEmitter);
    RPC(RpcSlide);
}

void QuartersDoor::Awake() {
    if (_topPanel) _topClosedPos = _topPanel->transform.LocalPosition();
    if (_bottomPanel) _bottomClosedPos = _bottomPanel->transform.LocalPosition();
}

void QuartersDoor::OnClientStart() {
    for (const auto& reader : {_outsideBadgeReader, _insideBadgeReader})
        if (reader)
            reader->OnDisplayStateChanged.Add(this, [this](bool) {
                if (IsServer()) ServerReadBadges();
                ExplainDenial();
            });
    if (_isOpen) {
        if (_topPanel)
            _topPanel->transform.SetLocalPosition(_topClosedPos + Vector3(0, _topSlideDistance, 0));
        if (_bottomPanel)
            _bottomPanel->transform.SetLocalPosition(_bottomClosedPos - Vector3(0, _bottomSlideDistance, 0));
    }
    ApplyLock();
}

// Inserted badges

static const PlayerController* SignedIn(const Ref<BadgeReader>& reader) {
    Player* player = reader ? reader->SignedInPlayer() : nullptr;
    return player ? player->playerController.Get() : nullptr;
}

bool QuartersDoor::HoldsOpeningBadge() const {
    const PlayerController* outside = SignedIn(_outsideBadgeReader);
    return SignedIn(_insideBadgeReader) || (outside && outside->index == _assignedPlayerIndex);
}

void QuartersDoor::ServerReadBadges() {
    const PlayerController* outside = SignedIn(_outsideBadgeReader);
    if (outside && outside->index != _assignedPlayerIndex)
        _outsideBadgeReader->ServerShowTemporaryMessage(_accessDeniedKey, 0, BadgeAccessResult::Denied);
    if (!HoldsOpeningBadge()) return;
    _isLocked = false;
    ServerOpen();
}

// A tip, as the reader's small screen shows the badge as inserted all the same.
void QuartersDoor::ExplainDenial() const {
    const PlayerController* outside = SignedIn(_outsideBadgeReader);
    if (outside && outside->IsLocalPlayer() && outside->index != _assignedPlayerIndex)
        Tips::Explain("Tip_RoomOfOther");
}

// Opening and closing

void QuartersDoor::ServerOpen() {
    SERVER_ONLY();
    if (_isOpen) return;
    _isOpen = true;
    Send<&QuartersDoor::RpcSlide>(true);
    _autoClose.Stop();
    _autoClose = StartRoutine(AutoClose());
}

void QuartersDoor::ServerClose() {
    SERVER_ONLY();
    if (!_isOpen) return;
    _isOpen = false;
    _isLocked = true;
    Send<&QuartersDoor::RpcSlide>(false);
}

// The countdown pauses while a badge is in a reader.
Routine QuartersDoor::AutoClose() {
    for (float left = _autoCloseDelay; left > 0;) {
        co_await NextFrame{};
        if (!HoldsOpeningBadge()) left -= Time::Delta();
    }
    while (HoldsOpeningBadge() || AnyPlayerInDoorway(_doorwayCollider.Get()))
        co_await Seconds{double(_occupancyCheckInterval)};
    ServerClose();
}

// Movement and sounds

void QuartersDoor::RpcSlide(bool open) {
    MovePanels(open);
    if (!open) StartRoutine(ClearThreshold(_doorwayCollider));
    GameObject& emitter = _soundEmitter ? *_soundEmitter : gameObject;
    SoundFX::PlayOn(open ? _openSound : _closeSound, emitter, true);
}

void QuartersDoor::MovePanels(bool open) {
    auto move = [&](const Ref<GameObject>& panel, Vector3 closed, float way, float seconds) {
        if (!panel) return;
        CancelTweens(*panel);
        StartTween(*panel, panel->transform.LocalPosition(), open ? closed + Vector3(0, way, 0) : closed,
                   open ? seconds : _closeDuration,
                   [panel](Vector3 position) { panel->transform.SetLocalPosition(position); },
                   {.ease = open ? Ease::InOutQuad : Ease::InQuad,
                    .curve = open ? _openCurve : Curve(),
                    .delay = open ? Max(_openDelay, 0) : 0});
    };
    move(_topPanel, _topClosedPos, _topSlideDistance, _topOpenDuration);
    move(_bottomPanel, _bottomClosedPos, -_bottomSlideDistance, _bottomOpenDuration);
}

void QuartersDoor::ApplyLock() {
    if (_lockedVisual) _lockedVisual->SetActive(_isLocked);
    if (_unlockedVisual) _unlockedVisual->SetActive(!_isLocked);
}

void QuartersDoor::OnIsOpenChanged() {
    OnOpenStateChanged.Raise(_isOpen);
    if (_isOpen) ShowWaitTip();
}

void QuartersDoor::ShowWaitTip() {
    Player* player = Player::Local();
    if (_waitTipShown || !player || !player->playerController ||
        player->playerController->index != _assignedPlayerIndex)
        return;
    Tips::MarkSeenQuietly("Tip_FirstSteps");
    if (Day::IsDayActive() || Day::IsSleepPhase()) return; // a later morning will do
    _waitTipShown = true;
    Tips::ShowRepeating("Tip_WaitForCrew", 20);
}
