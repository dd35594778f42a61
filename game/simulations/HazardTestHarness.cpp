#include "game/simulations/HazardTestHarness.h"

#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "game/agitation/AgitationManager.h"
#include "game/agitation/EggSurfaceSampler.h"
#include "game/player/Player.h"
#include "game/shell/EggShellChunk.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/EggTerrain.h"

COMPONENT_CLASS(HazardTestHarness) {
    PRIVATE_FIELDS(fallbackSpot, aimRange, openRadius, releaseThreshold, digWeight, digRadius, maxPasses,
                   passDelay, stopAtAgitation01);
}

void HazardTestHarness::Awake() {
    Super::Awake();
    BindCommand("hazard", [](EggHarness& self) { static_cast<HazardTestHarness&>(self).MineTargetSpot(); });
}

void HazardTestHarness::MineTargetSpot() {
    if (MayBegin()) StartRoutine(Mine(FindSpot()));
}

std::string HazardTestHarness::AgitationLabel() {
    const AgitationManager* egg = AgitationManager::Instance();
    return egg ? fmt::format("{:.0f}/{:.0f}", egg->Agitation(), egg->MaxAgitation()) : "no AgitationManager";
}

bool HazardTestHarness::HasReachedLevel() const {
    return AgitationManager::Instance() && AgitationManager::Agitation01() >= _stopAtAgitation01;
}

HazardTestHarness::Spot HazardTestHarness::FindSpot() const {
    const Camera* eye = Player::Local() ? Player::Local()->ViewCamera() : nullptr;
    if (!eye) eye = Camera::Main();
    RaycastHit hit;
    if (eye && Physics::Raycast(eye->transform.Position(), eye->transform.Forward(), hit, _aimRange, ~0u,
                                Physics::Triggers::Ignore)) {
        const GameObject& object = hit.collider->gameObject;
        if (object.GetInParents<EggShellChunk>() || object.GetInParents<EggTerrain>())
            return {hit.point, hit.normal};
    }
    Vector3 place = _fallbackSpot ? _fallbackSpot->transform.Position() : SurfaceIn({1, 0, 0});
    return {place, (place - _egg->transform.Position()).Normalized()};
}

// The egg doesn't react to digs where nothing is left, so they go round and round, and then deeper.
Vector3 HazardTestHarness::PlaceInHole(const Spot& spot, int pass) const {
    constexpr int DigsInLayer = 16;
    constexpr float GoldenAngle = 2.3999631f, LayerDepth = 0.5f;
    float out = Sqrt(float(pass % DigsInLayer) / DigsInLayer) * Max(_openRadius - _digRadius, 0);
    float angle = float(pass) * GoldenAngle;
    Quaternion inward = Quaternion::LookRotation(-spot.normal);
    return spot.place +
           inward * Vector3(Cos(angle) * out, Sin(angle) * out, float(pass / DigsInLayer) * LayerDepth);
}

Routine HazardTestHarness::Mine(Spot spot) {
    constexpr double SecondsToFall = 1.5; // out of sight, for a piece of shell
    _running = true;
    int hits = 0, peels = 0, digs = 0;
    for (int pass = 0; pass < std::max(1, _maxPasses); ++pass) {
        peels += PeelLooseShell();
        hits += HitShell(spot.place, _openRadius, _releaseThreshold);
        Dig(PlaceInHole(spot, pass), _digWeight, _digRadius, spot.normal);
        ++digs;
        _status = fmt::format("pass {}/{}, hits {}, peels {}, digs {}, {}", pass + 1, _maxPasses, hits, peels,
                              digs, AgitationLabel());
        if (HasReachedLevel()) break;
        co_await Seconds{Max(0, _passDelay)};
    }
    peels += PeelLooseShell(); // what the last hits have loosened
    co_await Seconds{SecondsToFall};
    Finish(fmt::format("done, hits {}, peels {}, digs {}, {}, {}, {}", hits, peels, digs, AgitationLabel(),
                       HasReachedLevel() ? "level reached" : "level not reached",
                       FleshExposedAt(spot.place) ? "flesh exposed" : "flesh covered"));
}

bool HazardTestHarness::FleshExposedAt(Vector3 point) const {
    if (!_egg) return false;
    const Transform& egg = _egg->transform;
    Vector3 local = egg.ToLocalPoint(point);
    if (local.SqrLength() <= 1e-4f) local = {0, 1, 0};
    Vector3 surface = egg.ToWorldPoint(_egg->GetOuterPoint(_egg->SphereDirOf(local)));
    Vector3 inward = (egg.Position() - surface).Normalized();
    constexpr float Outside = 0.5f;
    bool isFlesh = false;
    EggSurfaceSampler::Cast(surface - inward * Outside, inward, 2 * Distance(surface, egg.Position()),
                            &isFlesh);
    return isFlesh;
}
