/*
 * Drives the chicken frame by frame, and handles its being caught, carried and dropped, and its
 * squawks. Each peer updates how it looks and sounds; then, on the server alone, Think ticks the
 * current state and Publish turns the result into the synced gait and the pickup lock, so Publish
 * has to come second. It starts out either wandering or escaping. Being picked up stops the agent
 * and ends the panic, and a drop sends it on an arc to the nearest usable floor, from where the
 * states take over again.
 */
#include "game/creatures/chicken/Chicken.h"

#include "engine/animation/Animator.h"
#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/navigation/NavigationAgent.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Rigidbody.h"
#include "game/audio/SoundDefinition.h"
#include "game/broadcast/PADirector.h"
#include "game/devtools/PlaytestReport.h"
#include "game/effects/HitEffectsManager.h"
#include "game/facility/LabGateway.h"
#include "game/notices/HudWaypoints.h"
#include "game/notices/Tips.h"
#include "game/notices/WaypointTarget.h"
#include "game/player/Player.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/save/SaveManager.h"
#include "game/session/SessionOrder.h"
#include "game/terrain/EggTerrain.h"

COMPONENT_CLASS(Chicken) {
    FIELDS(agent, animator, catchWaypoint, navSampleDistance, initialPanicSeconds, escapeBodyRadius,
           escapeSpeed, escapeArriveDistance, escapeExitDistance, escapeBob, escapeFailsafeTimeout,
           burstRadius, burstSpeed, landingSpeed, landingArc, throwReachSeconds, wanderStep, maxTurnAngle,
           maxWanderDistance, pathfindAttempts, repathDistance, stuckRepathTime, runSpeed, walkSpeed,
           turnSpeed, cornerSlowdown, acceleration, fleeRadius, calmFleeRadius, fleeDistance, calmPauseChance,
           calmPauseSeconds, coopApproachRange, coopArriveDistance, coopSeekWindow, maxBankAngle,
           turnRateForFullBank, bankResponse, chargePitch, chargeStretch, impactSquash, impactRecover,
           runLoop, squawkSound, escapeScream, runLoopFade, squawkGapMin, squawkGapMax, escapeFeathers,
           squawkFeathers, squawkFeatherChance, featherHeight, tiredSpeed, tiringSeconds);
    RPC(RpcFeathers);
    RPC(RpcChargeBeat);
}

// In the loaded world, the yolk is still whole.
void Chicken::OnServerReload() { Destroy(gameObject); }

void Chicken::Awake() {
    Super::Awake();
    auto complain = [&](const char* what) { LogError("Chicken '{}': {}", gameObject.name, what); };
    if (!agent) complain("no navigation agent assigned");
    if (!escapeFeathers || !squawkFeathers) complain("Escape or Squawk Feathers not assigned");
    if (!itemRigidbody) complain("Rigidbody not assigned");
    if (!catchWaypoint) complain("Catch Waypoint not assigned");
    if (fleeDistance <= 2 * repathDistance)
        LogError("Chicken '{}': Flee Distance ({}m) too short vs Repath Distance ({}m)", gameObject.name,
                 fleeDistance, repathDistance);
    if (agent) agent->SetEnabled(false);
    if (animator) {
        const Transform& model = animator->transform;
        // Kept relative to the body, so that the model can lean and stretch and still have a
        // resting pose to return to.
        _modelRest = transform.Rotation().Inverse() * model.Rotation();
        _modelScale = model.LocalScale();
        _pivotHeight = transform.ToLocalPoint(model.Position()).y;
    }
    _lastPlace = transform.Position();
    _lastYaw = transform.EulerAngles().y;
}

void Chicken::OnServerStart() {
    Super::OnServerStart();
    PickupLocked = true; // whoever opened the yolk has a hand right there
    _home = transform.Position();
    _squawkIn = Dice().Float(squawkGapMin, squawkGapMax);
    // Without an egg in the scene it counts as outside. It wanders straight away only if it is
    // outside and has floor within navSampleDistance; in each other case it begins with the
    // escape.
    const EggTerrain* egg = GameObject::Find<EggTerrain>();
    bool isInEgg =
        egg && egg->DistanceOutsideEgg(egg->transform.ToLocalPoint(_home)) <= 0; // near the pit's floor,
    if (!isInEgg && Navigation::Sample(_home, navSampleDistance)) return EnterWander(_home); // but not on it
    _escape.screamPending = true;
    BeginEscape();
}

void Chicken::OnClientStop() {
    if (catchWaypoint) HudWaypoints::Clear(catchWaypoint->Key());
}

void Chicken::Update() {
    UpdateAnimator();
    UpdatePose();
    UpdateRunLoop();
    MarkLoose();
    if (Time::Now() >= _nextLead) {
        _nextLead = Time::Now() + 1;
        LeadHunters();
    }
    if (!IsServer()) return;
    UpdateSquawks();
    Think();
    Publish();
}

void Chicken::Think() {
    switch (_state) {
    case ChickenState::Escaping: TickEscape(); break;
    case ChickenState::Wandering: TickWander(); break;
    case ChickenState::SeekingCoop: TickSeekCoop(); break;
    case ChickenState::Landing: TickLanding(); break;
    case ChickenState::Scripted: TickScripted(); break;
    case ChickenState::Held: break;
    }
    // The tick may just have changed the state, so it is read again here.
    if (_state == ChickenState::Wandering || _state == ChickenState::SeekingCoop) Steer();
}

void Chicken::Publish() {
    bool isOnFloor = _state == ChickenState::Wandering || _state == ChickenState::SeekingCoop;
    bool isScripted = _state == ChickenState::Scripted;
    // A scripted chicken counts as on its feet unless it is in a leap, which is told by a height
    // above 0.
    _isRunning = isOnFloor || (isScripted && !(_scripted && _scripted->leapHeight > 0));
    Gait gait = Gait::Stand;
    // Fleeing and panic outrank a pause. Escaping, Landing and Held, and Scripted without a run,
    // stay at Stand. Working in a local variable keeps the synced gait from passing through Stand
    // each frame.
    if (_state == ChickenState::Wandering)
        gait = _fleeing || IsPanicking() ? Gait::Run : _pauseUntil > 0 ? Gait::Stand : Gait::Walk;
    else if (_state == ChickenState::SeekingCoop)
        gait = Gait::Walk;
    else if (isScripted && _scripted)
        gait = Gait::Run;
    _gait = gait;
    // In panic it slips through everyone's hands; otherwise, anybody following it out of the egg would catch it at
    // once.
    PickupLocked = (!isOnFloor || IsPanicking()) && _state != ChickenState::Held;
}

bool Chicken::IsPanicking() const { return Time::Now() < _panicUntil; }

void Chicken::BecomeHostKinematic() {
    ServerGiveToHost();
    itemRigidbody->SetKinematic(true);
}

void Chicken::StopAgent() {
    // An agent already off is left alone, so this may be called again. The path goes first, while
    // the agent is still enabled.
    if (!agent || !agent->IsEnabled()) return;
    agent->ResetPath();
    agent->SetEnabled(false);
}

// In somebody's arms

bool Chicken::CanPlayerDrop() const {
    if (Navigation::Sample(transform.Position(), navSampleDistance)) return true;
    Tips::Explain("Tip_SpecimenUnsafeDrop");
    return false;
}

void Chicken::OnPocketRefused() { Tips::Explain("Tip_PocketCreature"); }

void Chicken::OnPickUp() {
    StopAgent();
    _state = ChickenState::Held;
    if (!IsServer()) return;
    _targetCoop = nullptr;
    _everCaught = true;
    // 0 lies in the past, which ends the panic at once; otherwise PickupLocked would hold again
    // after a drop until the time ran out.
    _panicUntil = _pauseUntil = 0;
    _fleeing = false;
    ServerSquawk();
    // Only a catch that gets a true answer here is reported and announced; the others end at this
    // line.
    if (!LabGateway::ServerOpenAll()) return;
    PlaytestReport::Milestone("chicken_caught");
    if (PADirector* announcer = PADirector::Instance()) announcer->ServerAnnounce("ToCoop");
}

void Chicken::OnDrop() {
    if (!IsServer()) return;
    _droppedAt = Time::Now();
    ServerSquawk();
    Vector3 place = transform.Position(), velocity = LastDropVelocity();
    const Player* carrier = holder ? holder->GetPlayer() : nullptr;
    Vector3 from =
        carrier ? carrier->WorldPosition() : place; // at a closed door, the carrier holds it inside the door
    // Aims where the throw would carry it: 4 m/s sideways for 0.35 s is 1.4 m on, with the
    // vertical part left out. If that finds nothing it tries for floor from the place of release,
    // and at last takes its home, so there is always a target.
    std::optional<Vector3> landing = FindLandingPoint(from, place + velocity.Flat() * throwReachSeconds);
    if (!landing) landing = FindFloor(place);
    if (!landing) LogWarning("Chicken '{}': dropped with no NavMesh nearby, sending home", gameObject.name);
    BeginLanding(landing.value_or(_home));
}

// Squawks and feathers

void Chicken::UpdateSquawks() {
    // ServerSquawk sets the next gap. If it returns early, the countdown stays at or below zero
    // and this tries again every frame until it sounds.
    if (squawkSound && (_squawkIn -= Time::Delta()) <= 0) ServerSquawk();
}

static float LongestPlay(const SoundDefinition& sound) {
    float longest = 0;
    for (const auto& clip : sound.clips) longest = Max(longest, float(clip->Length()));
    // The lowest pitch plays longest: a 1.2 s clip at 0.8 takes 1.5 s. The 0.1 keeps a pitch of 0
    // from dividing by zero.
    return longest / Max(0.1f, sound.pitchRandom.x);
}

void Chicken::ServerSquawk() {
    if (!squawkSound || _silent || Time::Now() < _squawkBusyUntil) return;
    Random& random = Dice();
    // Holds off the next squawk until even the longest clip would have ended, whichever one is
    // played.
    _squawkBusyUntil = Time::Now() + double(LongestPlay(*squawkSound));
    _squawkIn = random.Float(squawkGapMin, squawkGapMax);
    SoundFX::PlayNetworkedAttached(squawkSound, gameObject);
    if (random.Value() < squawkFeatherChance) Send<&Chicken::RpcFeathers>(false);
}

void Chicken::SpawnFeathers(bool escape) {
    const Ref<GameObject>& effect = escape ? escapeFeathers : squawkFeathers;
    if (HitEffectsManager* effects = HitEffectsManager::Instance())
        effects->Play(effect.Get(), transform.Position() + Vector3(0, featherHeight, 0), Vector3::Up());
}
