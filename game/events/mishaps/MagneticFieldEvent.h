// For a few seconds, the egg is a magnet. It tears everything out of people's hands, pulls it onto its shell and flings
// it away. Tools suffer, robots more so, and scaffolds rattle.
//
//     MagneticFieldEvent.cpp         its phases, and how it looks and sounds
//     MagneticFieldEvent_Items.cpp   what happens to the items around it
#pragma once

#include "engine/math/Curve.h"
#include "engine/objects/Routine.h"
#include "engine/objects/SceneEvent.h"
#include "game/audio/SoundFX.h"
#include "game/events/WorldEvent.h"

class EggMeshGenerator;
class HeldItem;
class MagneticFieldRipple;
class ParticleSystem;
class Player;
class Rigidbody;
class ScaffoldSync;

class MagneticFieldEvent : public WorldEvent {
    COMPONENT(MagneticFieldEvent, WorldEvent);

protected:
    void Awake() override;
    std::string BeginAnnouncementId() const override { return "MagneticField"; }
    void OnServerBegin() override { StartRoutine(Field()); }
    void OnServerEnd() override;
    void OnEventStarted() override;
    void OnEventStopped() override;
    void OnEventMessage(WireReader& reader) override;
    void OnDestroy() override { _loop.Stop(); }

private:
    enum class Cue : uint8_t { Pull, Release };
    struct Captured {
        Ref<HeldItem> item;
        Ref<Rigidbody> body;
        bool hadGravity;
        Ref<Player> loser; // null if it was lying around
        bool IsFree() const; // otherwise somebody has taken it back
    };

    Routine Field();
    Routine PullFor(float seconds, float force);
    void Tell(Cue cue);
    void RattleScaffolds();
    void StrikeRobots();

    void CaptureAll();
    bool CanCapture(const HeldItem& item) const;
    float HeightAbove(Vector3 point) const; // the shell, in metres
    void WearDown(HeldItem& item) const;
    void Pull(float force);
    void ReleaseAll(bool thrown);

    void Lurch(const Sound& sound);
    void PlayAtEgg(const Sound& sound) const;
    void StopLoop();

    // Set in the scene
    Ref<EggMeshGenerator> egg;
    float fieldRadius = 45, surfaceMargin = 0.25f;
    float pullDuration = 3, holdDuration = 4, holdForceScale = 0.55f, tail = 1;
    float durabilityLoss = 1.0f / 3, toolBreakChance = 0.15f;
    float pullAcceleration = 30, maxPullSpeed = 25;
    Curve pullFalloff = Curve::EaseInOut({0, 1}, {1, 0.12f}); // over the height, as a share of the field's radius
    float settleDistance = 3, settleDamping = 4;              // close to the shell, things come to rest
    bool suspendGravity = true;
    float releaseSpeed = 16, releaseSpin = 10;
    float scaffoldShakeBoltFraction = 0.1f, scaffoldFullyLooseShare = 0.1f;
    int maxScaffoldBoltsShaken = 12;
    Vector2 scaffoldPartialLoss{0.2f, 0.6f};
    Ref<ScaffoldSync> scaffoldSync;
    Vector2 empConditionDamage{0.5f, 1.5f}; // how much of their current condition robots lose
    float magnitude = 3, roughness = 6, fadeIn = 0.2f, fadeOut = 1.5f; // for the camera's shaking
    Ref<ParticleSystem> dustParticles;
    int dustBurst = 200;
    float dustDuration = 1.2f;
    Curve dustEmissionCurve = Curve::EaseInOut({0, 1}, {1, 0});
    Ref<MagneticFieldRipple> ripple;
    Sound startSound, pullLoop, releaseSound, startShakeSound, releaseShakeSound;
    float loopFadeOut = 0.35f;
    SceneEvent onPull, onRelease;

    std::vector<Captured> _captured; // on the server
    SoundHandle _loop;
    RoutineHandle _dust;
};
