#include "game/scaffold/ScaffoldDeploy.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/day/GamePause.h"
#include "game/save/SaveManager.h"
#include "game/scaffold/PushableScaffold.h"

COMPONENT_CLASS(ScaffoldDeploy) { PRIVATE_FIELDS(lockedPosition, slideDuration, slideCurve, deployed); }

void ScaffoldDeploy::Awake() {
    _scaffold = gameObject.Get<PushableScaffold>();
    if (DoorId().empty()) LogError("[ScaffoldDeploy] '{}' has no Door Id", gameObject.name);
    if (Distance(_lockedPosition, transform.Position()) < 0.1f)
        LogError("[ScaffoldDeploy] '{}' has its Locked Position on its own pivot", gameObject.name);
}

// Restored doors are in their final position at once.
double ScaffoldDeploy::ChangeTimeNow() const {
    return GameTime::Now() - (SaveManager::LoadInProgress() ? double(_slideDuration) + 1 : 0);
}

void ScaffoldDeploy::ServerOpen() {
    SERVER_ONLY();
    if (_deployed) return;
    // If it is on its way home, it turns back from where it is.
    _changeTime = ChangeTimeNow() - double((1 - Progress()) * _slideDuration);
    _deployed = true;
}

bool ScaffoldDeploy::ServerClose() {
    SERVER_ONLY(false);
    if (!IsReady()) return false;
    _scaffold->ForceExit();
    _stowFromAngle = _scaffold->ServerStow();
    _changeTime = ChangeTimeNow();
    _deployed = false;
    return true;
}

void ScaffoldDeploy::OnDeployedChanged(bool before, bool now) {
    if (now != before) (now ? OnOpened : OnClosed).Raise();
}

float ScaffoldDeploy::Progress() const {
    return Clamp01(float((GameTime::Now() - _changeTime) / double(_slideDuration)));
}

float ScaffoldDeploy::Place() const {
    float t = _deployed ? Progress() : 1 - Progress();
    return _slideCurve.keys.empty() ? SmoothStep(0, 1, t) : _slideCurve.Evaluate(t);
}

Vector3 ScaffoldDeploy::PivotPosition(Vector3 deployedPosition) const {
    return LerpUnclamped(_lockedPosition, deployedPosition, Place());
}

float ScaffoldDeploy::StowAngle() const { return Clamp01(Place()) * DeltaAngle(0, _stowFromAngle); }
