// Comes out of the egg's flesh, climbs down to the floor, and eats any sellable pieces lying there. Tools scare it off
// and eventually squash it, and so do carts. At night, all beetles leave.
//
// Only the server runs its mind. The other peers see it move, and derive its animation from that.
//
//     Beetle.cpp           its life cycle, and the order of its thoughts
//     Beetle_Arrival.cpp   out of the flesh, down the egg, onto the floor
//     Beetle_Walk.cpp      where it wanders, and how it turns and runs
//     Beetle_Feeding.cpp   which piece it goes for, and how it eats it
//     Beetle_Struck.cpp    frightened, fleeing, squashed
//     Beetle_Shows.cpp     how every peer shows it
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/math/Shapes.h"
#include "engine/navigation/Navigation.h"
#include "engine/net/NetworkComponent.h"
#include "engine/objects/Routine.h"
#include "game/audio/SoundFX.h"
#include "game/creatures/shapes/BlendShapes.h"
#include "game/player/items/IStrikeable.h"
#include "game/player/items/SwingOutcome.h"

class BeetleAnimator;
class BotMotorLoop;
class EggMeshGenerator;
class EggStand;
class NavigationAgent;
class ParticleSystem;
class ResourcePickup;

class Beetle : public NetworkComponent, public IStrikeable {
    COMPONENT(Beetle, NetworkComponent);

public:
    enum class BeetleState : int32_t { Wandering, Hunting, Eating, Fleeing };
    enum class Arrival : int32_t { None, Descending, Landing };
    BeetleState State() const { return _state; } // on the server, like all of these
    bool IsArriving() const { return _arrival != Arrival::None; }
    bool IsPaused() const { return _pauseTimeRemaining > 0; }
    bool HasPath() const { return _cornerIndex < _corners.size(); }
    bool IsDead() const { return _dead; } // on every peer

    float hunger = 0; // 0 to 1

    void OnToolStrike(Vector3 point, SwingToolKind tool) override;
    bool IsQuick() const override { return true; }
    void ServerRunOver(Connection* driver) override { ServerKill(driver); }

    // On the server
    void Startle(Vector3 threatPoint, Connection* striker);
    void ServerKill(Connection* killer); // null: nobody gets the credit
    static void ServerDespawnAll();
    // Before it is spawned: it starts inside the flesh there.
    void ServerArriveFromEgg(const EggMeshGenerator* egg, const EggStand* stand, Vector3 surfacePoint,
                             Vector3 surfaceNormal);

protected:
    void Awake() override;
    void OnServerStart() override;
    void OnServerStop() override { ReleaseTarget(); }
    void OnServerReload() override;
    void OnClientStart() override;
    void Update() override;

private:
    void ServerDrive(float delta);
    void UpdateIdleNoise(float delta);
    void ComposeAgitation();

    // Out of the egg
    struct Surface {
        Vector3 point, normal;
    };
    void ServerTickArrival(float delta);
    void TickDescent(float delta);
    void BeginLanding();
    void TickLanding();
    void ServerDropToFloor();
    void ServerGoLive();
    std::optional<Surface> TryDescentSurface(float worldY, float azimuth) const;
    std::optional<Surface> TryEggSurfaceAtHeight(float worldY, float azimuth) const;
    static float DepthAt(const Surface& surface);
    void FollowHoles(const Surface& surface, float azimuth, float delta);
    void PlaceOn(const Surface& surface, float shove, float out01);
    Quaternion DescentRotation(Vector3 normal, float shove, float out01) const;
    Quaternion Upright() const;

    // On its feet
    bool TrySetDestination(Vector3 point);
    void PickDestination();
    void MaintainDestination(float delta);
    void UpdateRhythm(float delta);
    void UpdateStuck(float delta);
    bool IsStuck() const { return _stuckTime > stuckSeconds; }
    float RemainingPathDistance() const;
    std::optional<Vector3> TryPathLookahead();
    Vector3 DesiredHeading();
    Vector3 AimHeading() const;
    float Steer(float error, float delta); // returns the remaining error
    void Advance(float remainingError, float delta);
    float WantedSpeed(float remainingError) const;
    void FaceActualTravel(Vector3 before, float delta);

    // Food
    void UpdateFeeding(float delta);
    bool HasTarget(float delta);
    bool AcquireTarget();
    bool CanEat(const ResourcePickup& pickup) const;
    bool TryApproach(ResourcePickup& pickup);
    bool AimAtFood(float delta);
    bool CanBite(const Bounds& food) const;
    void StopHunting();
    void RejectTarget();
    void ReleaseTarget();
    void StartEating();
    void Chew(float delta);
    void ConsumeTarget();
    void RpcEat(int pickupId);
    void TweenPickupToMouth(ResourcePickup* pickup);

    // Blows
    void CmdStartleBeetle(Connection& sender, Vector3 hitPoint, int tool);
    bool TryFleeFrom(Vector3 threat);
    void UpdateFlee();
    void BackToWandering();
    Routine ServerRemoveCorpse();
    void GoLimp();
    void RpcFlinch();
    void RpcDied(Vector3 where);

    // What players see
    void RememberPose();
    void DriveAnimationFromMotion(float delta);
    void PlaySquish(bool atOnce);

    // Set by the template. Metres, seconds, degrees.
    Ref<NavigationAgent> agent; // plans only: the beetle itself turns and moves
    Ref<BeetleAnimator> animator;
    Ref<GameObject> mouthPoint; // where it bites food, in front of its body
    Ref<ParticleSystem> eatParticles;
    Ref<GameObject> deathEffect; // a template
    Ref<BotMotorLoop> walkLoop;
    Sound idleSound, eatSound, hitSound, squashSound;
    Ref<GameObject> squishRoot;

    float emergeSeconds = 0.55f, emergeDepth = 0.6f; // the depth is in body lengths
    Curve emergeProfile = BlendShapes::Smooth({{0, 0}, {0.55f, 0.7f}, {0.8f, 1.08f}, {1, 1}});
    float emergeWiggle = 22, emergeWiggleFrequency = 3.5f;
    float descentSpeed = 0.8f, descentWander = 18, descentWanderFrequency = 0.25f;
    float landingSeconds = 0.4f, climbHover = 0.04f, landingRadius = 0.7f, climbTimeout = 60;

    float cruiseSpeed = 1.8f, minPaceFraction = 0.45f, paceNoiseFrequency = 0.45f;
    float acceleration = 22, deceleration = 34;
    float turnRadius = 0.6f, maxTurnRate = 200, sharpTurnAngle = 50, turnAuthorityAtRest = 0.35f;
    float pathLookahead = 1.8f, corneringSlowdown = 0.35f, fullSlowdownAngle = 60, slideCorrection = 130;
    float headingJitter = 11, headingJitterFrequency = 0.7f;
    float legDistanceMin = 2.5f, legDistanceMax = 9, bearingDrift = 65, bigTurnChance = 0.18f;
    float revisitRadius = 3, retargetDistance = 1.3f, arriveRadius = 0.45f;
    float homeRadius = 0; // 0: it goes wherever it likes
    float maxLegSeconds = 14, stuckDistance = 0.2f, stuckSeconds = 1.8f;
    float moveTimeMin = 2.2f, moveTimeMax = 6.5f, pauseTimeMin = 0.35f, pauseTimeMax = 1.6f;
    float pauseTwitchAngle = 45, dartBoost = 1.45f, dartDecay = 0.9f;
    float aimSpeedFraction = 0.3f, aimApproachGain = 2.5f, aimStopBand = 0.07f;

    float secondsToStarve = 150, fullnessPerMeal = 0.2f, huntAbove = 0.35f, satedBelow = 0.08f;
    float senseRadiusPeckish = 4, senseRadiusStarving = 28, searchInterval = 0.4f;
    float reachSampleRadius = 1.5f, giveUpCooldown = 8;
    float eatRange = 0.22f, eatFacingAngle = 22, aimSlack = 0.6f, minStandoff = 0.25f, aimTimeout = 5;
    float chewTime = 1.7f, swallowAt = 0.5f, chewAgitation = 0.85f;
    float tweenDuration = 0.35f, tweenArcHeight = 0.25f;

    int hitsToSquash = 5; // 0: it can't be squashed
    float fleeDistance = 12, fleeSpeedMultiplier = 2.2f, fleeMaxSeconds = 6, skittishSeconds = 25;
    float alarmFadeSeconds = 5;
    Vector3 hitSquashScale{1.3f, 0.68f, 1.3f}, squishScale{1.4f, 0.12f, 1.4f};
    float hitRecoverySeconds = 0.55f, squishDuration = 0.13f, corpseLinger = 4;

    float idleGapMin = 4, idleGapMax = 14;
    float turnRateForFullBend = 190, pivotFootRadius = 0.35f, motionSmoothing = 14, hungerAgitation = 0.25f;
    Curve agitationFromSpeed = BlendShapes::Smooth({{0, 0.42f}, {0.22f, 0.06f}, {1, 0.28f}});

    Sync<float> _agitation{this}; // 0 to 1, in steps of 1/32
    Sync<bool> _dead{this};

    // The server's
    BeetleState _state = BeetleState::Wandering;
    float _idleNoiseIn = 0, _noiseSeed = 0;
    int _hitsTaken = 0;
    float _alarm = 0; // 0 to 1
    double _fleeUntil = 0, _noFoodUntil = 0;

    Arrival _arrival = Arrival::None;
    float _arrivalTime = 0, _emergence = 0;
    Ref<const EggMeshGenerator> _descentEgg;
    Ref<const EggStand> _descentStand;
    float _descentY = 0, _descentAzimuth = 0, _descentWanderPhase = 0; // radians, from x towards z
    float _depth = 0, _depthSpeed = 0;                                 // below the egg's original surface
    Vector3 _landFrom, _landTo;
    Quaternion _landFromRotation, _landToRotation;

    float _speed = 0, _dart = 1, _paceNoisePhase = 0, _jitterPhase = 0;
    float _legTime = 0, _stuckTime = 0, _moveTimeRemaining = 0, _pauseTimeRemaining = 0;
    Vector3 _stuckAnchor, _home, _prevDestination;
    float _bearing = 0;
    std::vector<Vector3> _corners; // of the path; empty without one
    size_t _cornerIndex = 0;       // the next one

    Ref<ResourcePickup> _target; // no other beetle goes for it
    int _targetId = -1;
    float _searchTimer = 0, _chewTimer = 0, _aimTime = 0;
    bool _aiming = false, _parked = false, _swallowed = false;
    Vector3 _aimPoint;
    float _aimGap = 0; // how far the mouth is from its aim
    int _rejectedId = -1;
    double _rejectedUntil = 0;

    // Every peer's
    bool _limp = false;
    float _mouthReach = 0;
    Vector3 _squishRest = Vector3::One();
    Vector3 _lastVisualPos, _lastVisualForward = Vector3::Forward();
    float _visualSpeed = 0, _visualYawRate = 0;
};
