// The cart's collisions with people and things. The server detects people with a trigger on the cart's front.
#include "engine/effects/CameraShaker.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/NetworkTransform.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/objects/Tween.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "game/fleet/carts/GolfCart.h"
#include "game/player/InteractionStation.h"
#include "game/player/Player.h"
#include "game/player/items/IStrikeable.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/services/Achievements.h"

#include <algorithm>

// Players who get out of a moving cart usually end up right in front of it.
void GolfCart::UpdateExitGrace() {
    for (size_t i = 0; i < passengerSeats.size(); ++i) {
        uint32_t now = passengerSeats[i] ? passengerSeats[i]->OccupantNetId() : 0;
        uint32_t before = std::exchange(_lastSeatOccupant[i], now);
        if (before != 0 && before != now) _exitGraceUntil[before] = Time::Now() + double(exitImpactGrace);
    }
}

Connection* GolfCart::DriverConnection() const {
    const Player* driver = driverSeat ? driverSeat->Occupant() : nullptr;
    return driver ? driver->Owner() : nullptr;
}

void GolfCart::ServerHit(Collider& other) {
    if (!IsServer()) return;
    if (auto* creature = other.gameObject.GetInParents<IStrikeable>()) {
        if (_body->Velocity().Length() >= creatureSquashSpeed) creature->ServerRunOver(DriverConnection());
        return;
    }
    auto* player =
        other.gameObject.Get<PlayerCharacter>() ? other.gameObject.GetInParents<Player>() : nullptr;
    if (!player || player->IsOutOfBody()) return;
    bool ridesAlong = std::ranges::any_of(
        Seats(), [&](const auto* seat) { return seat->OccupantNetId() == player->NetId(); });
    const double* graceUntil = _exitGraceUntil.Find(player->NetId());
    if (ridesAlong || (graceUntil && Time::Now() < *graceUntil)) return;
    ServerHitPlayer(*player, other.GetBounds().Center());
}

void GolfCart::ServerHitPlayer(Player& player, Vector3 point) {
    float speed = _body->Velocity().Length();
    if (speed < impactMinSpeed) return;
    float hardness = InverseLerp(impactMinSpeed, impactMaxSpeed, speed);
    Vector3 away = ProjectOnPlane(point - _body->Position(), Vector3::Up());
    away = away.SqrLength() <= 0.0001f ? transform.Forward() : away.Normalized();
    Vector3 push = (away + Vector3::Up() * impactUpwardBias).Normalized() *
                   Lerp(impactMinStrength, impactMaxStrength, hardness);

    bool wasAsleep = player.IsAsleep();
    player.ServerRagdoll(Lerp(impactMinDuration, impactMaxDuration, hardness), push, point);
    Connection* driver = DriverConnection();
    if (!wasAsleep && driver && driver != player.Owner()) Achievements::ServerGrant(driver, "HIT_AND_RUN");
}

// Anyone sitting in it feels that it has stopped dead.
void GolfCart::ServerFeelCrash() {
    constexpr float Least = 1.8f; // m/s, lost from one step to the next
    constexpr double Pause = 0.4;
    Vector3 velocity = _body->Velocity();
    float lost = ProjectOnPlane(std::exchange(_lastVelocity, velocity) - velocity, Vector3::Up()).Length();
    if (lost < Least || Time::Now() < _nextCrash) return;
    _nextCrash = Time::Now() + Pause;
    Send<&GolfCart::RpcCrash>(lost);
}

void GolfCart::RpcCrash(float lost) { // when the cart is seen to stop
    CallLater(gameObject, IsServer() ? 0 : float(NetworkTransform::Lag), [this, lost] { ShowCrash(lost); });
}

void GolfCart::ShowCrash(float lost) const {
    constexpr float Hardest = 8;
    SoundFX::PlayAt(crashSound, transform.Position());
    const Player* player = Player::Local();
    CameraShaker* shaker = CameraShaker::Current();
    if (!player || !shaker || !player->CurrentStation()) return;
    if (std::ranges::count(Seats(), player->CurrentStation()) == 0) return;
    auto jolt = shaker->StartShake(Lerp(1.5f, 7, Clamp01(lost / Hardest)), 9, 0.02f);
    jolt->shift = 0.1f; // the head stays between the posts
    jolt->FadeOut(0.6f);
}
