/*
 * Holds the beetle's start and end and the order of its thoughts. Update gives each server frame
 * either to the arrival or to ServerDrive, then every peer derives the animation from the motion
 * it sees. ServerDrive advances the clocks and hunger first, then lets fleeing, feeding and
 * wandering settle the state, and moves last. Once past its opening check, each way through it
 * ends in a single Advance.
 */
#include "game/creatures/beetles/Beetle.h"

#include "engine/base/Log.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/math/Random.h"
#include "engine/navigation/NavigationAgent.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/audio/BotMotorLoop.h"
#include "game/creatures/beetles/BeetleAnimator.h"
#include "game/day/NightOrder.h"
#include "game/pickups/ResourcePickup.h"
#include "game/terrain/EggMeshGenerator.h"

COMPONENT_CLASS(Beetle) {
    FIELDS(hunger, agent, animator, mouthPoint, eatParticles, deathEffect, walkLoop, idleSound, eatSound,
           hitSound, squashSound, squishRoot, emergeSeconds, emergeDepth, emergeProfile, emergeWiggle,
           emergeWiggleFrequency, descentSpeed, descentWander, descentWanderFrequency, landingSeconds,
           climbHover, landingRadius, climbTimeout, cruiseSpeed, minPaceFraction, paceNoiseFrequency,
           acceleration, deceleration, turnRadius, maxTurnRate, sharpTurnAngle, turnAuthorityAtRest,
           pathLookahead, corneringSlowdown, fullSlowdownAngle, slideCorrection, headingJitter,
           headingJitterFrequency, legDistanceMin, legDistanceMax, bearingDrift, bigTurnChance, revisitRadius,
           retargetDistance, arriveRadius, homeRadius, maxLegSeconds, stuckDistance, stuckSeconds,
           moveTimeMin, moveTimeMax, pauseTimeMin, pauseTimeMax, pauseTwitchAngle, dartBoost, dartDecay,
           aimSpeedFraction, aimApproachGain, aimStopBand, secondsToStarve, fullnessPerMeal, huntAbove,
           satedBelow, senseRadiusPeckish, senseRadiusStarving, searchInterval, reachSampleRadius,
           giveUpCooldown, eatRange, eatFacingAngle, aimSlack, minStandoff, aimTimeout, chewTime, swallowAt,
           chewAgitation, tweenDuration, tweenArcHeight, hitsToSquash, fleeDistance, fleeSpeedMultiplier,
           fleeMaxSeconds, skittishSeconds, alarmFadeSeconds, hitSquashScale, squishScale, hitRecoverySeconds,
           squishDuration, corpseLinger, idleGapMin, idleGapMax, turnRateForFullBend, pivotFootRadius,
           motionSmoothing, hungerAgitation, agitationFromSpeed);
    COMMAND(CmdStartleBeetle, AnyClient);
    RPC(RpcEat);
    RPC(RpcFlinch);
    RPC(RpcDied);
}

static NightHook s_night(NightStep::EndEvents, "Beetle", &Beetle::ServerDespawnAll);

void Beetle::ServerDespawnAll() {
    // The hook is registered on every peer, but only the server may remove beetles.
    if (!NetworkServer::IsActive()) return;
    for (Beetle* beetle : GameObject::FindAll<Beetle>()) Destroy(beetle->gameObject);
}

void Beetle::OnServerReload() { Destroy(gameObject); }

void Beetle::Awake() {
    RememberPose();
    // Kept before any blow changes the scale, as the shape to return to.
    if (squishRoot) _squishRest = squishRoot->transform.LocalScale();
    if (!mouthPoint) return LogError("Beetle on '{}' has no mouthPoint assigned", gameObject.name);
    // The local distance leaves out the scale, so it is multiplied back into metres: 0.3 at a
    // scale of 2 is 0.6.
    _mouthReach = transform.ToLocalPoint(mouthPoint->transform.Position()).z * transform.WorldScale().z;
    if (_mouthReach < 0.02f)
        LogError("Beetle on '{}': mouthPoint is {:.3f}m in front of origin, needs to be forward",
                 gameObject.name, _mouthReach);
}

void Beetle::OnServerStart() {
    if (!agent) return LogError("Beetle on '{}' has no navigation agent assigned", gameObject.name);
    Random& random = Dice();
    // Random starting points keep beetles that appear together from moving in step.
    _noiseSeed = random.Float(0, 1000);
    _paceNoisePhase = random.Float(0, 1000);
    _jitterPhase = random.Float(0, 1000);
    _moveTimeRemaining = random.Float(moveTimeMin, moveTimeMax);
    _idleNoiseIn = random.Float(idleGapMin, idleGapMax);
    // ServerArriveFromEgg is called before the spawn, so an arrival is already known here, and has
    // to run its course first.
    if (!IsArriving()) ServerGoLive();
}

void Beetle::OnClientStart() {
    // Taken again, since the beetle may have been placed elsewhere after Awake, and that jump is
    // not walking.
    RememberPose();
    // Here the motion comes from the server, and an agent of its own could pull against it.
    if (agent && !IsServer()) agent->SetEnabled(false);
    auto require = [&](bool has, const char* what) {
        if (!has) LogError("Beetle on '{}' has no {} assigned", gameObject.name, what);
    };
    require(bool(animator), "BeetleAnimator");
    require(bool(deathEffect), "deathEffect");
    require(bool(squishRoot), "squishRoot");
    // A peer that joins late has missed RpcDied but has the synced flag, so it shows the corpse at
    // once, already squashed.
    if (!_dead) return;
    GoLimp();
    PlaySquish(true);
}

void Beetle::Update() {
    float delta = Time::Delta();
    if (delta <= 0) return;
    if (IsServer()) IsArriving() ? ServerTickArrival(delta) : ServerDrive(delta);
    DriveAnimationFromMotion(delta);
}

// What it thinks

void Beetle::ServerDrive(float delta) {
    // A dead beetle, or one off the navigation mesh, doesn't even get hungrier.
    if (_dead || !agent || !agent->IsOnMesh()) return;
    UpdateIdleNoise(delta);
    _paceNoisePhase += paceNoiseFrequency * delta;
    _jitterPhase += headingJitterFrequency * delta;
    UpdateStuck(delta);
    // Grows in every state, even while eating: with 150 seconds to starve, by 0.1 every 15
    // seconds.
    hunger = Clamp01(hunger + delta / secondsToStarve);
    // The state is read afresh at each step below, because fleeing and feeding may change it
    // within the frame.
    if (_state == BeetleState::Fleeing) UpdateFlee();
    UpdateFeeding(delta);
    ComposeAgitation();
    // The alarm holds while it flees, then takes alarmFadeSeconds to fade from 1 to 0. This comes
    // after ComposeAgitation, so the fade shows a frame later.
    if (_state != BeetleState::Fleeing) _alarm = MoveTowards(_alarm, 0, delta / alarmFadeSeconds);
    if (_state == BeetleState::Eating) return Advance(0, delta);
    if (_state == BeetleState::Wandering) {
        UpdateRhythm(delta);
        MaintainDestination(delta);
    }
    if (IsPaused()) return Advance(0, delta);
    // The piece can vanish while it is being aimed at; then it goes by its path again.
    Vector3 heading = _aiming && _target ? AimHeading() : DesiredHeading();
    float error = SignedAngle(transform.Forward(), heading, Vector3::Up());
    // Steer turns first and returns the angle still missing, so Advance works with the new facing.
    Advance(Steer(error, delta), delta);
}

void Beetle::UpdateIdleNoise(float delta) {
    // Without a sound, the countdown doesn't run either.
    if (!idleSound || (_idleNoiseIn -= delta) > 0) return;
    _idleNoiseIn = Dice().Float(idleGapMin, Max(idleGapMin, idleGapMax));
    SoundFX::PlayNetworkedAttached(idleSound, gameObject);
}

// In coarse steps, as it is sent whenever it changes
void Beetle::ComposeAgitation() {
    constexpr float Steps = 32;
    float chewing = _state == BeetleState::Eating ? chewAgitation : 0;
    // The strongest cause wins; they don't add up. A hunger of 0.5 at a weight of 0.25 gives
    // 0.125, or 4 steps, and 0.13 would round to the same 4, so nothing new is sent.
    _agitation = Round(Clamp01(Max(_alarm, Max(chewing, hunger * hungerAgitation))) * Steps) / Steps;
}
