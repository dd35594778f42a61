#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/creatures/tentacles/Tentacle.h"
#include "game/creatures/tentacles/TentacleEvent.h"
#include "game/devtools/PlaytestReport.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/services/Achievements.h"

static bool CanBeHeld(const Ref<Player>& player) { return player && !player->IsAsleep(); }

Routine TentacleEvent::Hunt(size_t index) {
    co_await Seconds{double(_arms[index].emergeDelay + reachTime)};
    _arms[index].movesAt = MomentIn(relocateIntervalRange);
    while (_grabbing) {
        if (Player* victim = FindVictim(_arms[index]))
            co_await Grab(index, victim);
        else if (Time::Now() >= _arms[index].movesAt)
            co_await Relocate(index, true);
        else
            co_await Seconds{double(searchInterval)};
    }
    TellOf(Msg::Aim, index, 0);
}

// The nearest player whom no other arm is after
Player* TentacleEvent::FindVictim(const Arm& arm) const {
    float nearest = grabRange * Max(arm.scale, 0.01f);
    Player* found = nullptr;
    for (Player* player : GameManager::GetAllPlayerCharacters()) {
        uint32_t id = player->NetId();
        const double* grabbableAt = _grabbableAt.Find(id);
        bool isWanted =
            std::any_of(_arms.begin(), _arms.end(), [&](const Arm& other) { return other.victimId == id; });
        float distance = Distance(player->WorldPosition(), arm.anchor);
        if (!CanBeHeld(player) || isWanted || (grabbableAt && *grabbableAt > Time::Now()) ||
            distance > nearest)
            continue;
        found = player;
        nearest = distance;
    }
    return found;
}

// Up in the air, down into the egg, and out again. The victim's own client moves the body.
Routine TentacleEvent::Grab(size_t index, Ref<Player> victim) {
    Arm& arm = _arms[index];
    arm.victim = victim;
    arm.victimId = victim->NetId();
    TellOf(Msg::Aim, index, arm.victimId);
    co_await Seconds{double(reachTime)};

    bool hasMoved = false;
    if (_grabbing && CanBeHeld(victim)) {
        arm.isSeizing = true;
        TellOf(Msg::Seize, index, arm.victimId);
        PlaytestReport::TentacleGrab();
        co_await Holding(victim, displayDuration);
        Tell(Msg::Retract, index);
        arm.isUnderEgg = true;
        co_await Holding(victim, tentaclePrefab->retractDuration + swallowDuration);
        hasMoved = ejectFromNewHole && MoveArm(index, false, true);
        Tell(Msg::Emerge, index);
        co_await Holding(victim, tentaclePrefab->emergeDuration * ejectAt);
        arm.isUnderEgg = false;
        Throw(index, Slerp(arm.outward, Vector3::Up(), throwUpBias).Normalized() * playerThrowSpeed);
        if (hasMoved) {
            if (victim && victim->playerController)
                Achievements::ServerGrant(victim->playerController->steamId, "SWALLOWED");
            PlaytestReport::TentacleSwallow();
        }
    }
    Release(arm);
    TellOf(Msg::Aim, index, 0);
    co_await Seconds{double(regrabCooldown)};
    if (relocateAfterGrab && _grabbing && !hasMoved) co_await Relocate(index, false);
}

Until TentacleEvent::Holding(Ref<Player> victim, float seconds) const {
    return {[victim, end = Time::Now() + double(Max(seconds, 0))] {
        return Time::Now() >= end || !CanBeHeld(victim);
    }};
}

void TentacleEvent::Throw(size_t index, Vector3 velocity) {
    if (!_arms[index].victim) return;
    ServerBroadcast([&](WireWriter& writer) {
        writer.Byte(uint8_t(Msg::Throw));
        writer.Fixed32(uint32_t(index));
        writer.Fixed32(_arms[index].victimId);
        TypeOf<Vector3>().Write(writer, &velocity);
        writer.Float(playerRecoverDelay);
    });
}

void TentacleEvent::Release(Arm& arm) {
    if (arm.victimId != 0)
        _grabbableAt[arm.victimId] = Time::Now() + double(Max(regrabImmunity, playerRecoverDelay));
    arm.victim = nullptr;
    arm.victimId = 0;
    arm.isSeizing = arm.isUnderEgg = false;
}
