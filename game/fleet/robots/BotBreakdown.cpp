/*
 * Counts wear in seconds against a service life made of a base time, the robot's level and a
 * random factor. Work adds wear steadily and in sudden jolts, and damage adds it in shares of that
 * life. Both end in ServerBreak, and ServerRepair is the only way back. The server changes these
 * values, and peers read the synced copies to show them.
 */
#include "game/fleet/robots/BotBreakdown.h"

#include "engine/base/Log.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/daycycle/BreakManager.h"
#include "game/fleet/robots/BotBattery.h"
#include "game/fleet/robots/BotExclusionZone.h"
#include "game/fleet/robots/BotLevel.h"
#include "game/fleet/robots/IFleetBot.h"
#include "game/notices/WaypointTarget.h"

COMPONENT_CLASS(BotBreakdown) {
    FIELDS(serviceSeconds, wearRateRange, wearRollSeconds, joltChance, joltCondition, serviceLifeRange,
           reliabilityScale, faultEffect, faultEffects, sparkInterval, repairHitEffect, repairHitPluses,
           repairDoneEffect, repairHitPlusCount, waypoint);
    RPC(RpcJolt);
}

void BotBreakdown::Awake() {
    _bot = gameObject.Get<IFleetBot>();
    _battery = gameObject.Get<BotBattery>();
    _level = gameObject.Get<BotLevel>();
    s_all->push_back(this);
}

void BotBreakdown::OnDestroy() {
    std::erase(*s_all, this);
    // Takes down the mark on the screen, which would otherwise outlive the robot.
    OnClientStop();
}

// Wear isn't saved: in a loaded world, robots are as good as new.
void BotBreakdown::OnServerReload() {
    while (NeedsRepair()) ServerRepair(1);
}

bool BotBreakdown::IsPurchased() const { return _bot && _bot->IsPurchased(); }
bool BotBreakdown::AtPad() const { return _bot && _bot->AtPad(); }

float BotBreakdown::ServiceLife() const {
    // With 900 seconds, a scale of 1 and rolls from 0.6 to 1.4, a life lasts 540 to 1260 seconds
    // of wear. It stays above zero because Condition01 divides by it.
    return Max(serviceSeconds * BotLevel::SampleOn(_level.Get(), reliabilityScale) * _lifeRoll, 0.01f);
}

// For a life of 900 seconds that is 27 seconds of wear. A broken robot has no such allowance, so
// it needs repair down to the last bit.
float BotBreakdown::SoundBelow() const { return _broken ? 0 : ServiceLife() * 0.03f; }
bool BotBreakdown::NeedsRepair() const { return _wear > SoundBelow(); }

void BotBreakdown::RollServiceLife() { _lifeRoll = Max(0.05f, ParticleSystem::Pick(serviceLifeRange)); }

// Wearing out

bool BotBreakdown::Wears() const {
    if (!IsServer() || !_bot || _broken || BreakManager::IsChill() || !_bot->IsActivelyWorking())
        return false;
    // MayWork already includes IsOperational, so that is asked only of robots without a battery.
    return _battery ? _battery->MayWork() : _bot->IsOperational();
}

void BotBreakdown::Wear() {
    // The first life is rolled when work begins. Until then the factor is 1.
    if (!std::exchange(_hasWorked, true)) RollServiceLife();
    _wearRollTimer -= Time::Delta();
    // The timer starts at zero, so the first frame of work already picks a rate.
    if (_wearRollTimer <= 0) {
        _wearRollTimer = wearRollSeconds;
        _wearRate = ParticleSystem::Pick(wearRateRange);
        if (Dice().Value() < joltChance) {
            // A jolt is a share of the life: 0.05 of 900 seconds adds 45 seconds of wear at once.
            _wear += ParticleSystem::Pick(joltCondition) * ServiceLife();
            Send<&BotBreakdown::RpcJolt>();
        }
    }
    _wear += Time::Delta() * _wearRate;
    if (_wear >= ServiceLife()) ServerBreak();
}

void BotBreakdown::ServerBreak() {
    SERVER_ONLY();
    if (_broken || BreakManager::IsChill()) return;
    // Set before the zone is checked, so a robot inside one stays worn out without being broken.
    // While it works on, Wear comes back here each frame, and it breaks once it has left the zone.
    _wear = ServiceLife();
    if (BotExclusionZone::Contains(transform.Position()))
        return; // it drags itself on, so that people can get past
    _broken = true;
    if (_bot) _bot->ServerAbandonJobAndHalt();
    LogInfo("[BotBreakdown] '{}' broke down", gameObject.name);
}

bool BotBreakdown::ServerDamage(float condition01) {
    SERVER_ONLY(false);
    if (condition01 <= 0 || _broken || BreakManager::IsChill()) return false;
    float amount = ServiceLife() * condition01;
    if (amount >= ServiceLife() - _wear) {
        ServerBreak();
        return true;
    }
    _wear += amount;
    Send<&BotBreakdown::RpcJolt>();
    return false;
}

// Repair

bool BotBreakdown::ServerRepair(float condition01) {
    SERVER_ONLY(false);
    if (condition01 <= 0 || !NeedsRepair()) return false;
    float left = Max(0, _wear - ServiceLife() * condition01);
    // With a life of 900 seconds, a working robot with 20 seconds left counts as repaired, as that
    // is below 27. For a broken one the limit is 0.09 seconds, which absorbs rounding errors from
    // several partial repairs.
    float rest = Max(SoundBelow(), ServiceLife() * 0.0001f); // what is left of it counts as nothing
    _wear = left <= rest ? 0 : left;
    // A partial repair leaves a broken robot broken. The wear has to reach zero before it runs
    // again.
    if (_wear > 0) return false;

    // Must come after the sums above, which use the old life. At zero wear, the new length doesn't
    // change the condition shown.
    RollServiceLife();
    if (!_broken) return true;
    _broken = false;
    if (_battery) _battery->ServerTopUpAfterRevive();
    LogInfo("[BotBreakdown] '{}' repaired", gameObject.name);
    return true;
}
