// A player who is asleep or knocked out. The server decides; the player's own peer carries it out.
#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/day/Day.h"
#include "game/day/GamePause.h"
#include "game/notices/EyelidUI.h"
#include "game/notices/ViewCover.h"
#include "game/player/Player.h"
#include "game/player/body/PlayerCharacterModel.h"
#include "game/player/camera/PlayerCamera.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/player/ragdoll/RagdollStateController.h"
#include "game/services/Achievements.h"
#include "game/session/SpawnRoom.h"

namespace {
constexpr double MaxWakeCoverWait = 20; // seconds
constexpr float GasFallAchievementMeters = 10, GasFallMaxReportMeters = 200;
constexpr float GasFallMaxStepMeters = 5; // anything more in one frame isn't a fall
}

// On the server

void Player::ServerSleepGas() {
    SERVER_ONLY();
    _isAsleepServer = true;
    _knockoutWakeTime = -1;
    bool standing = Day::SleepsStanding();
    _gasFallArmed = !_sleepingInBed && !standing && !Day::IsGameOver();
    if (Owner()) Send<&Player::TargetSleep>(*Owner(), standing, _gasFallArmed);
}

void Player::ServerSleepInBed(Vector3 sleepPoint, float autoWakeDuration, bool tweenOntoBed,
                              Quaternion sleepRotation) {
    SERVER_ONLY();
    _sleepingInBed = true;
    _isAsleepServer = true;
    if (autoWakeDuration > 0) _knockoutWakeTime = GameTime::Now() + double(autoWakeDuration);
    if (Owner())
        Send<&Player::TargetSleepInBed>(*Owner(), sleepPoint, sleepRotation, tweenOntoBed,
                                        Day::SleepsStanding());
}

// A second blow never shortens the sleep.
void Player::ServerKnockOut(float duration, Vector3 impulse, Vector3 impulseWorldPoint) {
    SERVER_ONLY();
    if (duration <= 0 || _sleepingInBed) return;
    bool wasAwake = !_isAsleepServer;
    _isAsleepServer = true;
    _knockoutWakeTime = std::max(_knockoutWakeTime, GameTime::Now() + double(duration));
    if (!Owner()) return;
    Send<&Player::TargetKnockOut>(*Owner(), impulse, impulseWorldPoint);
    if (wasAwake) ServerFell().Raise(Owner());
}

void Player::CheckKnockout() {
    if (_knockoutWakeTime < 0 || GameTime::Now() < _knockoutWakeTime || Day::IsSleepPhase()) return;
    _knockoutWakeTime = -1;
    ServerWakeUp();
}

void Player::ServerWakeUp() {
    SERVER_ONLY();
    if (!_isAsleepServer) return;
    _isAsleepServer = _sleepingInBed = false;
    _gasFallArmed = false;
    _knockoutWakeTime = -1;
    if (Owner()) Send<&Player::TargetWakeUp>(*Owner());
}

// New crew members pass out where they appear, which is in their rooms.
void Player::CmdBeginSpawnIntro() {
    if (std::exchange(_spawnIntroStarted, true) || spawnSleepDuration <= 0) return;
    ServerSleepInBed(WorldPosition(), spawnSleepDuration, false);
}

// On the owner's peer

void Player::TargetSleep(Connection&, bool standing, bool trackFall) {
    if (!_initialized) return;
    PutThingsAway();
    GoUnconsciousLocal(standing, true);
    const Transform* hips = trackFall ? _ragdoll->Hips() : nullptr;
    if (hips) _gasFall = GasFall{hips->Position().y, hips->Position().y};
}

void Player::TargetSleepInBed(Connection&, Vector3 sleepPoint, Quaternion sleepRotation, bool tweenOntoBed,
                              bool standing) {
    if (!_initialized) return;
    PutThingsAway();
    GoUnconsciousLocal(standing, true);
    if (tweenOntoBed && !standing) _ragdoll->PullHips(sleepPoint, sleepRotation);
}

void Player::TargetKnockOut(Connection&, Vector3 impulse, Vector3 impulseWorldPoint) {
    if (!_initialized) return;
    GoUnconsciousLocal(false, false);
    _ragdoll->ApplyImpulseAtPoint(impulse, impulseWorldPoint);
}

// Players who sleep all night don't hold the item any more in the morning. Without a free pocket, it is put away as
// it is at desks.
void Player::PutThingsAway() {
    if (_itemHolder && !_itemHolder->EmptyHands()) _itemHolder->PutAwayForStation();
}

void Player::GoUnconsciousLocal(bool standing, bool keepsThings) {
    for (RoutineHandle* routine : {&_wake, &_fall, &_recovery}) routine->Stop();
    bool fromRest = std::exchange(_spawnIntroPassOutPending, false);
    _asleepStanding = standing && !_ragdoll->IsRagdolled();
    EyelidUI* eyelids = EyelidUI::Instance();
    if (_asleepStanding) {
        LetGo(keepsThings);
        if (eyelids) eyelids->CloseUnseen();
        return;
    }
    GoRagdollLocal(fromRest, keepsThings);
    if (eyelids) fromRest ? eyelids->CloseImmediate() : eyelids->Close();
}

void Player::SleepFrame() {
    _camera->UpdateRotation({}, false); // it follows a limp head, and doesn't turn with a standing body
    if (!_asleepStanding) return;
    CharacterInput nothing{.rotation = _camera->transform.Rotation(),
                           .cameraPosition = _camera->transform.Position()};
    _character->UpdateInput(nothing);
    _character->GetModel()->UpdateModel(_character->GetState(), {}, false, nothing.rotation, Time::Delta());
    if (_itemHolder) _itemHolder->UpdateHolder(nothing.rotation, nothing.cameraPosition, {});
}

void Player::TargetWakeUp(Connection&) {
    _gasFall.reset();
    if (!_initialized) return;
    _wake.Stop();
    _wake = StartRoutine(WakeLocal());
}

Routine Player::WakeLocal() {
    double start = Time::Unscaled();
    while (ViewCover::IsAnyUp() && Time::Unscaled() - start < MaxWakeCoverWait) co_await NextFrame{};
    if (ViewCover::IsAnyUp())
        LogWarning("[Player] waking '{}' after {}s with screen still covering view", gameObject.name,
                   MaxWakeCoverWait);
    if (EyelidUI* eyelids = EyelidUI::Instance()) eyelids->OpenUnseen(), eyelids->Open();
    _asleepStanding = false;
    if (!_ragdoll->IsRagdolled()) co_return;
    co_await Seconds{double(wakeRecoveryDelay)};
    // Players who were hit or caught in the meantime get up when that is over.
    while (_ragdoll->IsHeld()) co_await NextFrame{};
    if (!_recovery.IsRunning()) ApplyRecovery();
}

// Falling far in the gas earns an achievement.

void Player::TrackGasFall() {
    if (!_gasFall) return;
    const Transform* hips = _ragdoll->Hips();
    if (!hips) return _gasFall.reset();
    float height = hips->Position().y;
    if (Abs(height - _gasFall->lastHeight) > GasFallMaxStepMeters) _gasFall->top = height;
    _gasFall->lastHeight = height;
    _gasFall->top = Max(_gasFall->top, height);
    float drop = _gasFall->top - height;
    if (drop < GasFallAchievementMeters) return;
    _gasFall.reset();
    Send<&Player::CmdReportGasFall>(drop);
}

void Player::CmdReportGasFall(float drop) {
    bool counts = _gasFallArmed && _isAsleepServer && !_sleepingInBed && drop >= GasFallAchievementMeters &&
                  drop <= GasFallMaxReportMeters;
    if (!counts) return;
    _gasFallArmed = false;
    LogInfo("[Achievements] {} fell {:.1f} m in the sleep gas.", gameObject.name, drop);
    Achievements::ServerGrant(Owner(), "GAS_FALL");
}
