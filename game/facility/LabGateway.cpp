#include "game/facility/LabGateway.h"

#include "engine/animation/Animator.h"
#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/broadcast/music/MusicDirector.h"
#include "game/daycycle/GameEndController.h"
#include "game/facility/LabAlarm.h"
#include "game/notices/HudWaypoints.h"

COMPONENT_CLASS(LabGateway) {
    FIELDS(labAlarm, animator, openSound, soundOrigin, openDelay, alarmStopDelay);
    RPC(RpcPlayOpenedMusic);
    RPC(RpcClearWaypoints);
}

static constexpr double AlarmLeadIn = 1;

std::vector<LabGateway*> LabGateway::All() { return GameObject::FindAll<LabGateway>(); }

void LabGateway::Awake() {
    if (!labAlarm) LogError("LabGateway: 'labAlarm' is not assigned.");
    if (!animator) LogError("LabGateway: 'animator' is not assigned.");
    if (!openSound) LogError("LabGateway: 'openSound' is not assigned.");
    if (!soundOrigin) LogError("LabGateway: 'soundOrigin' is not assigned.");
    GameEndController::PassOutCleared().Add(this, [this] { CloseImmediate(); });
}

bool LabGateway::ServerOpen() {
    SERVER_ONLY(false);
    if (_hasOpened) return false;
    _hasOpened = true;
    return true;
}

bool LabGateway::ServerOpenAll() {
    SERVER_ONLY(false);
    LabGateway* first = nullptr;
    for (LabGateway* gateway : All())
        if (gateway->ServerOpen() && !first) first = gateway;
    if (!first) return false;
    first->Send<&LabGateway::RpcPlayOpenedMusic>();
    first->Send<&LabGateway::RpcClearWaypoints>();
    return true;
}

void LabGateway::RpcClearWaypoints() { HudWaypoints::ClearAll(); }

void LabGateway::ShowOpened() {
    if (!_hasOpened) return CloseImmediate();
    if (!_sequence.IsRunning()) _sequence = StartRoutine(OpenSequence());
}

Routine LabGateway::OpenSequence() {
    co_await Seconds{AlarmLeadIn};
    if (labAlarm) labAlarm->Begin();
    co_await Seconds{double(openDelay)};
    if (soundOrigin) SoundFX::PlayAttached(openSound, soundOrigin->transform);
    AnimationName closed = animator ? animator->State() : AnimationName("");
    if (animator) animator->SetTrigger("Open");
    StartRoutine(PlayMusicWhenOpen(closed));
    co_await Seconds{double(alarmStopDelay)};
    if (labAlarm) labAlarm->End();
}

Routine LabGateway::PlayMusicWhenOpen(AnimationName closed) {
    co_await Until{[this, closed] {
        return !animator || (!animator->IsInTransition() && !(animator->State() == closed) &&
                             animator->NormalizedTime() >= 1);
    }};
    if (std::exchange(_musicArmed, false)) MusicDirector::PlayMoment(MusicMoment::GatewayOpened);
}

void LabGateway::CloseImmediate() {
    if (_sequence.IsRunning()) {
        _sequence.Stop();
        if (labAlarm) labAlarm->End();
    }
    if (!animator) return;
    animator->Rebind();
    animator->Advance(0);
}

void LabGateway::CloseAllImmediate() {
    for (LabGateway* gateway : All()) gateway->CloseImmediate();
}
