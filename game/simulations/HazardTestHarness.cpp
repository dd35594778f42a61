#include "game/simulations/HazardTestHarness.h"

#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "game/events/heat/AgitationManager.h"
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

Routine HazardTestHarness::Mine(Spot spot) {
    _running = true;
    int hits = 0, peels = 0, digs = 0;
    for (int pass = 0; pass < std::max(1, _maxPasses); ++pass) {
        peels += PeelLooseShell();
        hits += HitShell(spot.place, _openRadius, _releaseThreshold);
        Dig(spot.place, _digWeight, _digRadius, spot.normal);
        ++digs;
        _status = fmt::format("pass {}/{}, hits {}, peels {}, digs {}, {}", pass + 1, _maxPasses, hits, peels,
                              digs, AgitationLabel());
        if (HasReachedLevel()) break;
        co_await Seconds{Max(0, _passDelay)};
    }
    peels += PeelLooseShell(); // what the last hits have loosened
    Finish(fmt::format("done, hits {}, peels {}, digs {}, {}, {}, {}", hits, peels, digs, AgitationLabel(),
                       HasReachedLevel() ? "level reached" : "level not reached",
                       FleshExposedAt(spot.place) ? "flesh exposed" : "flesh covered"));
}

bool HazardTestHarness::FleshExposedAt(Vector3 point) const {
    if (!_egg) return false;
    Vector3 middle = _egg->transform.Position(), way = point - middle;
    way = way.SqrLength() > 1e-4f ? way.Normalized() : Vector3(0, 1, 0);
    float outside = Max(_egg->Height(), _egg->Radius()) + 4;
    RaycastHit hit;
    return Physics::Raycast(middle + way * outside, -way, hit, 2 * outside, ~0u, Physics::Triggers::Ignore) &&
           hit.collider->gameObject.GetInParents<EggTerrain>();
}
