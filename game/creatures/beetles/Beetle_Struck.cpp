// What blows do to it: it flees, forgets its food for a while, and after a few of them is squashed flat.
#include "engine/math/Random.h"
#include "engine/navigation/NavigationAgent.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/objects/Tween.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "game/creatures/beetles/Beetle.h"
#include "game/creatures/beetles/BeetleAnimator.h"
#include "game/effects/HitEffectsManager.h"
#include "game/player/items/ClientHands.h"
#include "game/services/Achievements.h"

// The server acts directly, while other peers send a request that CmdStartleBeetle checks before
// acting on it.
void Beetle::OnToolStrike(Vector3 hitPoint, SwingToolKind tool) {
    if (IsServer())
        Startle(hitPoint, NetworkServer::OwnClient());
    else
        Send<&Beetle::CmdStartleBeetle>(hitPoint, int(tool));
}

void Beetle::CmdStartleBeetle(Connection& sender, Vector3 hitPoint, int tool) {
    // Both checks must pass, and Reach is only asked once Strike has accepted the blow. The hit
    // point comes from the sender, whereas the strike is judged against the server's own position
    // for the beetle.
    if (ClientHands::Strike(sender, {SwingToolKind(tool)}, transform.Position()) &&
        ClientHands::Reach(sender, hitPoint))
        Startle(hitPoint, &sender);
}

void Beetle::Startle(Vector3 threatPoint, Connection* striker) {
    SERVER_ONLY();
    if (_dead) return;
    // With hitsToSquash at 3, two blows startle it and the third kills. At zero or below, blows
    // are not counted and only startle it.
    if (hitsToSquash > 0 && ++_hitsTaken >= hitsToSquash) return ServerKill(striker);
    ReleaseTarget();
    _alarm = 1;
    _noFoodUntil = Time::Now() + double(skittishSeconds);
    _pauseTimeRemaining = 0;
    _swallowed = false;
    _speed = 0; // it staggers, and has to get going again
    _dart = dartBoost;
    // While arriving it has no active agent to flee with, so it continues its descent or hop and
    // merely stays off food for a while.
    _state = IsArriving() ? BeetleState::Wandering : BeetleState::Fleeing;
    _fleeUntil = Time::Now() + double(fleeMaxSeconds);
    if (!IsArriving()) TryFleeFrom(threatPoint);
    Send<&Beetle::RpcFlinch>();
}

// Straight away from the threat, or if that fails, more and more to the side
bool Beetle::TryFleeFrom(Vector3 threat) {
    constexpr int Tries = 10;
    if (!agent || !agent->IsOnMesh()) return false;
    Vector3 place = transform.Position(), away{place.x - threat.x, 0, place.z - threat.z};
    away = away.SqrLength() > 1e-4f ? away.Normalized() : -transform.Forward();
    for (int i = 0; i < Tries; ++i) {
        // The first try goes straight away; the spread then grows by 12 degrees either way per
        // try, up to 108 on the tenth.
        float aside = float(i) * 12 * Dice().Float(-1, 1);
        Vector3 way = Quaternion::AngleAxis(aside, Vector3::Up()) * away;
        // Half the distance as search radius means that an accepted point is at least half of
        // fleeDistance away.
        std::optional<Vector3> point =
            Navigation::Sample(place + way * fleeDistance, fleeDistance / 2, agent->areas);
        if (!point || !TrySetDestination(*point)) continue;
        _prevDestination = *point;
        _bearing = Repeat(Atan2(way.x, way.z) * RadToDeg, 360);
        return true;
    }
    return false;
}

void Beetle::UpdateFlee() {
    // Ends on arrival, when time runs out or when it gets stuck, so a blocked path cannot keep it
    // fleeing.
    if (RemainingPathDistance() > arriveRadius && Time::Now() < _fleeUntil && !IsStuck()) return;
    BackToWandering();
}

void Beetle::BackToWandering() {
    _state = BeetleState::Wandering;
    // Sets no destination, only a fresh random moving time. Eating and fleeing both end here.
    _moveTimeRemaining = Dice().Float(moveTimeMin, moveTimeMax);
}

// Squashed

void Beetle::ServerKill(Connection* killer) {
    SERVER_ONLY();
    if (_dead) return;
    if (killer) Achievements::ServerAddStat(killer, "BEETLES_KILLED", 1);
    ReleaseTarget();
    // Set before the rest, so a further blow or kill returns early and the corpse is removed only
    // once.
    _dead = true;
    GoLimp();
    Send<&Beetle::RpcDied>(transform.Position());
    StartRoutine(ServerRemoveCorpse());
}

Routine Beetle::ServerRemoveCorpse() {
    // Includes the squash itself, so corpseLinger counts from when it lies flat.
    co_await Seconds{double(squishDuration + corpseLinger)};
    Destroy(gameObject);
}

void Beetle::GoLimp() {
    // This flag also silences the walking loop and blocks further flinches.
    _limp = true;
    if (agent) agent->SetEnabled(false);
    if (animator) animator->SetEnabled(false);
    for (Collider* collider : gameObject.GetAllInChildren<Collider>(true)) collider->SetEnabled(false);
    if (auto* body = gameObject.GetInChildren<Rigidbody>()) {
        // Motion is cleared before the body turns kinematic, so none is left over in the corpse.
        body->SetVelocity({});
        body->SetAngularVelocity({});
        body->SetKinematic(true);
    }
}

// The position comes with the message, so sound and effect play where the server saw it die, even
// if this peer's copy is slightly elsewhere.
void Beetle::RpcDied(Vector3 where) {
    GoLimp();
    PlaySquish(false);
    SoundFX::PlayAt(squashSound, where);
    if (HitEffectsManager* effects = HitEffectsManager::Instance())
        effects->Play(deathEffect.Get(), where, Vector3::Up());
}
