/*
 * Runs the magnetic field in two halves. On the server, the Field routine captures the items,
 * pulls, holds and releases them, then damages robots and shakes scaffolds. Tell sends a cue at
 * the pull and at the release, and OnEventMessage turns each into camera shake, dust, sounds and
 * scene events on the peers. The hum and the ripple instead start with the event itself, and end
 * at the release cue or when the event stops, whichever comes first.
 */
#include "game/events/mishaps/MagneticFieldEvent.h"

#include "engine/base/Log.h"
#include "engine/effects/CameraShaker.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/daycycle/BreakManager.h"
#include "game/events/mishaps/MagneticFieldRipple.h"
#include "game/fleet/robots/BotBreakdown.h"
#include "game/scaffold/ScaffoldSync.h"
#include "game/terrain/EggDust.h"
#include "game/terrain/EggMeshGenerator.h"

COMPONENT_CLASS(MagneticFieldEvent) {
    FIELDS(egg, fieldRadius, surfaceMargin, pullDuration, holdDuration, holdForceScale, tail, durabilityLoss,
           toolBreakChance, pullAcceleration, maxPullSpeed, pullFalloff, settleDistance, settleDamping,
           suspendGravity, releaseSpeed, releaseSpin, scaffoldShakeBoltFraction, scaffoldFullyLooseShare,
           maxScaffoldBoltsShaken, scaffoldPartialLoss, scaffoldSync, empConditionDamage, magnitude,
           roughness, fadeIn, fadeOut, dustParticles, dustBurst, dustDuration, dustEmissionCurve, ripple,
           startSound, pullLoop, releaseSound, startShakeSound, releaseShakeSound, loopFadeOut, onPull,
           onRelease);
}

void MagneticFieldEvent::Awake() {
    Super::Awake();
    if (!egg) LogError("MagneticFieldEvent: 'egg' (EggMeshGenerator) is not assigned.");
    if (!scaffoldSync && scaffoldShakeBoltFraction > 0)
        LogError(
            "MagneticFieldEvent: 'scaffoldSync' is not assigned but 'scaffoldShakeBoltFraction' is above 0");
}

// On the server

Routine MagneticFieldEvent::Field() {
    // With the default durations, this takes about 3 + 4 seconds up to the release, and 1 more
    // before it asks for the end.
    CaptureAll();
    Tell(Cue::Pull);
    co_await PullFor(pullDuration, 1);
    co_await PullFor(holdDuration, holdForceScale);
    Tell(Cue::Release);
    ReleaseAll(true);
    StrikeRobots();
    RattleScaffolds();
    if (tail > 0) co_await Seconds{tail};
    ServerRequestEnd();
}

Routine MagneticFieldEvent::PullFor(float seconds, float force) {
    for (float passed = 0; passed < seconds; passed += Time::FixedDelta) {
        // Waits before each pull, so that force is applied once per physics step whatever the
        // frame rate. With a step of 0.25, 3 seconds would make 12 pulls.
        co_await PhysicsStep{};
        Pull(force);
    }
}

void MagneticFieldEvent::Tell(Cue cue) {
    ServerBroadcast([cue](WireWriter& writer) { writer.Byte(uint8_t(cue)); });
}

// If something else ended it, things just fall.
void MagneticFieldEvent::OnServerEnd() {
    // Comes first, or Field could go on pulling items that have just been let go.
    StopRoutines();
    ReleaseAll(false);
}

void MagneticFieldEvent::RattleScaffolds() {
    if (scaffoldShakeBoltFraction <= 0 || !scaffoldSync || BreakManager::IsChill()) return;
    auto [shaken, loosened] = scaffoldSync->ServerShakeBolts(
        scaffoldShakeBoltFraction, scaffoldFullyLooseShare, maxScaffoldBoltsShaken, scaffoldPartialLoss);
    LogInfo("[MagneticFieldEvent] Release burst rattled {} scaffold bolt(s), {} loose", shaken, loosened);
}

// Only those outside. The better their condition, the more they lose.
void MagneticFieldEvent::StrikeRobots() {
    // Sorted, so the range may be entered either way round in the scene.
    auto [least, most] = std::minmax(empConditionDamage.x, empConditionDamage.y);
    int struck = 0, stopped = 0;
    for (BotBreakdown* robot : BotBreakdown::All()) {
        if (robot->IsBroken() || !robot->IsPurchased() || robot->AtPad()) continue;
        // The drawn number is a share of the current condition: at 0.5, a robot at 0.8 loses 0.4,
        // and one at 0.4 loses 0.2. From 1 upwards, the damage is at least all it has left.
        float damage = robot->Condition01() * Dice().Float(least, most);
        if (damage <= 0) continue;
        ++struck;
        stopped += robot->ServerDamage(damage);
    }
    if (struck > 0) LogInfo("[MagneticFieldEvent] Release EMP hit {} robot(s), {} stopped", struck, stopped);
}

// On every peer

void MagneticFieldEvent::OnEventStarted() {
    if (ripple) ripple->Begin();
    // The check for a valid handle keeps a second loop from starting over one that is still held.
    if (pullLoop && egg && !_loop.IsValid()) _loop = SoundFX::PlayLoopAt(pullLoop, egg->transform.Position());
}

void MagneticFieldEvent::OnEventStopped() {
    // Needed for an event that is cut short before its release cue. After a normal release, this
    // repeats what the cue has already done.
    if (ripple) ripple->Release();
    StopLoop();
}

void MagneticFieldEvent::OnEventMessage(WireReader& reader) {
    uint8_t cue = reader.Byte();
    // Must read what Tell writes, a single byte. A value that is neither cue is ignored.
    if (cue == uint8_t(Cue::Pull)) {
        Lurch(startShakeSound);
        PlayAtEgg(startSound);
        onPull.Raise();
    } else if (cue == uint8_t(Cue::Release)) {
        StopLoop();
        if (ripple) ripple->Release();
        Lurch(releaseShakeSound);
        PlayAtEgg(releaseSound);
        onRelease.Raise();
    }
}

void MagneticFieldEvent::Lurch(const Sound& sound) {
    if (CameraShaker* shaker = CameraShaker::Current()) shaker->Shake(magnitude, roughness, fadeIn, fadeOut);
    if (dustParticles && egg) {
        _dust.Stop(); // the latest one counts
        _dust = StartRoutine(
            EggDust::EmitOverEgg(dustParticles, egg, dustBurst, dustDuration, dustEmissionCurve));
    }
    PlayAtEgg(sound);
}

void MagneticFieldEvent::PlayAtEgg(const Sound& sound) const {
    if (sound && egg) SoundFX::PlayAt(sound, egg->transform.Position());
}

void MagneticFieldEvent::StopLoop() {
    _loop.Stop(loopFadeOut);
    // Emptying the handle lets OnEventStarted begin a new loop next time.
    _loop = {};
}
