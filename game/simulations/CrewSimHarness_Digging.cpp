// How a digger works at the egg: it stands at a place on the surface, looks inward, and swings at whatever is within a
// cone there. It follows its hole until that leads nowhere, or until the egg reacts.
#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/Physics.h"
#include "game/agitation/AgitationManager.h"
#include "game/deposits/FreedDeposit.h"
#include "game/deposits/YolkSpecimen.h"
#include "game/menus/TipTriggers.h"
#include "game/player/Player.h"
#include "game/shell/EggShellChunk.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/EggShellSync.h"
#include "game/simulations/CrewSimHarness.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/TerrainDigging.h"
#include "game/tools/Pickaxe.h"
#include "game/tools/Shovel.h"
#include "game/tools/ToolStrike.h"

void CrewSimHarness::Tick(Digger& digger) {
    double now = Time::Now();
    if (now < digger.busyUntil) return; // at the calming station
    if (!digger.hasSite) FindSite(digger, "start");
    if (digger.move == MovePolicy::Timed &&
        now - digger.siteStartedAt >= double(digger.moveEveryMinutes) * 60)
        FindSite(digger, "timer");

    if (now >= digger.phaseUntil) {
        digger.digging = !digger.digging;
        float rest = (1 - digger.diggingShare) / Max(digger.diggingShare, 0.05f);
        float seconds = digger.burstMinutes * 60 * (digger.digging ? 1 : rest);
        digger.phaseUntil = now + double(seconds * (0.5f + _random.Value()));
        if (!digger.digging) digger.swingDebt = 0;
    }
    if (!digger.digging) return;

    constexpr int MostSwingsPerFrame = 8, MostAttempts = 6;
    digger.swingDebt += Time::Delta() * digger.digRatePerMinute / 60;
    for (int swings = 0; digger.swingDebt >= 1 && swings < MostSwingsPerFrame; ++swings) {
        digger.swingDebt -= 1;
        for (int attempt = 0; attempt < MostAttempts && !Swing(digger); ++attempt) {
        }
    }
}

// Choosing a place

void CrewSimHarness::FindSite(Digger& digger, const std::string& reason) {
    constexpr int MostDraws = 100;
    Vector3 direction;
    for (int draw = 0; draw < MostDraws; ++draw) {
        float x = _random.Value(), y = _random.Value(), z = _random.Value();
        Vector3 drawn = Vector3(x, y, z) * 2 - Vector3(1, 1, 1);
        direction = drawn.Normalized();
        if (drawn.SqrLength() >= 0.01f && direction.y >= _minSiteHeight) break;
    }
    Vector3 middle = _egg->transform.Position();
    digger.siteSurface = _egg->transform.ToWorldPoint(_egg->GetOuterPoint(direction));
    Vector3 outward = (digger.siteSurface - middle).Normalized();
    digger.axis = -outward;
    digger.eye = digger.siteSurface + outward * (0.6f * _reach);
    digger.hasSite = true;
    digger.failedSwings = digger.hotSwings = digger.stalledSwings = digger.noHeatSwings = 0;
    digger.deepest = 1e30f;
    digger.siteStartedAt = Time::Now();
    if (reason != "start") ++digger.moves;
    Write("move", digger.label + ": " + reason);
}

void CrewSimHarness::Fail(Digger& digger, const std::string& reason) {
    if (++digger.failedSwings >= _giveUpAfterFailedSwings) FindSite(digger, "gave up (" + reason + ")");
}

Vector3 CrewSimHarness::Aim(const Digger& digger) {
    Quaternion spin = Quaternion::AngleAxis(360 * _random.Value(), digger.axis);
    Vector3 aside = Cross(digger.axis, Vector3::Up());
    if (aside.SqrLength() < 1e-4f) aside = Cross(digger.axis, {1, 0, 0});
    return spin * (Quaternion::AngleAxis(_aimSpreadDeg * _random.Value(), aside.Normalized()) * digger.axis);
}

// Swings

bool CrewSimHarness::FindHit(const Digger& digger, Vector3 way, RaycastHit& hit) const {
    auto counts = [this](const RaycastHit& each) {
        if (each.distance <= 0) return false;
        const GameObject& object = each.collider->gameObject;
        if (const auto* chunk = object.Get<EggShellChunk>())
            return _shell->HasChunk(chunk->ChunkId()) || _shell->HasPeelableChunk(chunk->ChunkId());
        return object.GetInParents<FreedDeposit>() ||
               (object.Get<MeshCollider>() && object.GetInParents<IDiggableTerrain>());
    };
    return Physics::SphereCast(digger.eye, _castRadius, way, hit, 2 * _reach, ~0u, Physics::Triggers::Hit,
                               counts);
}

bool CrewSimHarness::Swing(Digger& digger) {
    ++digger.swings;
    RaycastHit hit;
    if (!FindHit(digger, Aim(digger), hit)) return Fail(digger, "nothing to hit"), false;
    std::string struck = hit.collider->gameObject.name; // the object may be gone afterwards
    if (hit.collider->gameObject.GetInParents<YolkSpecimen>()) return Fail(digger, "the yolk"), false;
    bool isFlesh = !hit.collider->gameObject.Get<EggShellChunk>() &&
                   !hit.collider->gameObject.GetInParents<FreedDeposit>();

    Effect effect = Work(hit, digger.lastHit);
    digger.lastHit += " '" + struck + "'";
    if (effect == Effect::None) return Fail(digger, "swing bounced"), false;
    digger.failedSwings = 0;
    if (effect == Effect::Heat) {
        digger.noHeatSwings = 0;
    } else if (++digger.noHeatSwings >= _giveUpAfterNoHeatSwings) {
        FindSite(digger, fmt::format("no dig or shell split in {} swings (last: {})",
                                     _giveUpAfterNoHeatSwings, digger.lastHit));
        return true;
    }

    // It follows its hole inward, as far as that goes.
    float depth = Dot(hit.point - digger.siteSurface, digger.axis);
    if (depth - Dot(digger.eye - digger.siteSurface, digger.axis) > 0.7f * _reach)
        digger.eye = digger.siteSurface + digger.axis * (depth - 0.5f * _reach);
    Vector3 middle = _egg->transform.Position();
    if (Distance(digger.eye, middle) < _minDistanceFromCentre) {
        FindSite(digger, "reached the centre");
        return true;
    }
    if (isFlesh && effect == Effect::Heat && IsStalled(digger, Distance(hit.point, middle))) {
        FindSite(digger,
                 fmt::format("stalled {:.1f} m from the centre, hitting '{}'", digger.deepest, struck));
        return true;
    }
    HeedHeat(digger, hit.point);
    return effect == Effect::Heat;
}

bool CrewSimHarness::IsStalled(Digger& digger, float fromMiddle) const {
    constexpr float Progress = 0.15f;
    if (fromMiddle < digger.deepest - Progress) {
        digger.deepest = fromMiddle;
        digger.stalledSwings = 0;
        return false;
    }
    return ++digger.stalledSwings >= _giveUpAfterStalledSwings;
}

// Does what players do when the tip tells them to dig elsewhere.
void CrewSimHarness::HeedHeat(Digger& digger, Vector3 place) {
    if (digger.move != MovePolicy::OnHeatTip || !_tips || !AgitationManager::IsHotSpot(place)) return;
    double before = std::exchange(digger.lastHotSwingAt, Time::Now());
    if (Time::Now() - before > double(_tips->hotSwingForgetSeconds)) digger.hotSwings = 0;
    if (++digger.hotSwings < _tips->hotSwingsBeforeWarning) return;
    digger.hotSwings = 0;
    FindSite(digger, "heat tip");
}

// The effect of a swing

CrewSimHarness::Effect CrewSimHarness::Work(const RaycastHit& hit, std::string& told) {
    const GameObject& object = hit.collider->gameObject;
    if (const auto* deposit = object.GetInParents<FreedDeposit>()) {
        told = "dislodge";
        if (!ToolStrike::RequestDislodge(deposit)) return Effect::None;
        ++_counts.dislodges;
        return Effect::Cool;
    }
    const auto* chunk = object.Get<EggShellChunk>();
    if (!chunk) {
        told = "dig";
        return Dig(hit) ? Effect::Heat : Effect::None;
    }
    told = "peel";
    if (_shell->HasPeelableChunk(chunk->ChunkId())) {
        _shellSync->RequestPeelHit(chunk->ChunkId(), _peelStrength,
                                   Player::Local() ? &Player::Local()->Identity() : nullptr);
        ++_counts.peels;
        return Effect::Cool;
    }
    if (_shell->IsUnbreakable(chunk)) return Effect::None;
    told = "shell";
    _shellSync->RequestHitChunk(chunk->ChunkId(), _pickaxe->HitThreshold());
    ++_counts.shellHits;
    return Effect::Heat;
}

bool CrewSimHarness::Dig(const RaycastHit& hit) {
    using TerrainDigging::Result;
    TerrainType* refused;
    Result result = TerrainDigging::TryDig(hit, _shovel->BreakableTypes(), true, _shovel->DigStrength(),
                                           _shovel->DigRadius(), refused);
    if (result == Result::Refused)
        result = TerrainDigging::TryDig(hit, _pickaxe->BreakableTypes(), false, _pickaxe->DigStrength(),
                                        _pickaxe->DigRadius(), refused);
    _counts.digs += result == Result::Dug;
    return result == Result::Dug;
}
