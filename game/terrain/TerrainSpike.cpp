#include "game/terrain/TerrainSpike.h"

#include "engine/base/Log.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/render/Light.h"
#include "engine/render/Renderer.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/terrain/SpikeLightBudget.h"

#include <algorithm>

COMPONENT_CLASS(TerrainSpike) {
    PRIVATE_FIELDS(protectCentre, protectRadius, protectEffect, intensityRenderer, intensityMaterialIndex,
                   intensityDuration, light, lightFadeDuration, embedReach, embedDepth, shaftAxis, screwAxis,
                   tip, screw, approachDuration, drillDuration, unwindDuration, screwTurns, unwindTurns,
                   maxDriveAnimDistance, drillSound, removeSound);
    COMMAND(CmdEmbed);
}

static Vector3 AxisOr(Vector3 axis, Vector3 otherwise) {
    return axis.SqrLength() > 1e-4f ? axis.Normalized() : otherwise;
}

void TerrainSpike::Awake() {
    Super::Awake();
    if (_protectCentre)
        _centreLocalOffset = transform.ToLocalPoint(_protectCentre->transform.Position());
    else
        LogError("[TerrainSpike] No _protectCentre assigned.");
    if (_tip)
        _tipOffset =
            Dot(transform.ToLocalPoint(_tip->transform.Position()), AxisOr(_shaftAxis, Vector3::Forward()));
    else
        LogError("[TerrainSpike] No _tip assigned.");
    if (!_light) return LogError("[TerrainSpike] No _light assigned.");
    if (_light->shadows) LogWarning("[TerrainSpike] Tunnel light has shadows enabled.");
    _lightFull = std::exchange(_light->intensity, 0.0f);
    _light->SetEnabled(false);
}

void TerrainSpike::OnEnable() {
    EggTerrainSync::Register(*this);
    SpikeLightBudget::Register(*this);
}

void TerrainSpike::OnDisable() {
    EggTerrainSync::Unregister(*this);
    SpikeLightBudget::Unregister(*this);
}

Vector4 TerrainSpike::ProtectSphere() const {
    return {_embedPos.Get() + _embedRot.Get() * _centreLocalOffset, _protectRadius};
}

// Driving in, and holding

void TerrainSpike::ServerEmbed(Vector3 point, Vector3 normal) {
    SERVER_ONLY();
    if (_embedded || !IsFinite(point) || !(normal.SqrLength() >= 0.001f)) return;
    ServerReclaimNow(); // otherwise it follows the poses that its thrower still sends
    normal = normal.Normalized();
    _embedPos = point + normal * (_tipOffset - _embedDepth);
    _embedRot = DriveRotation(normal);
    _embedNormal = normal;
    _embedded = true;
}

// Makes the shaft point into the flesh.
Quaternion TerrainSpike::DriveRotation(Vector3 normal) const {
    Vector3 up = Abs(normal.y) > 0.99f ? Vector3::Forward() : Vector3::Up();
    return Quaternion::LookRotation(-normal, up) *
           Quaternion::FromToRotation(AxisOr(_shaftAxis, Vector3::Forward()), Vector3::Forward());
}

bool TerrainSpike::ServerStillAnchored() const {
    constexpr float Above = 0.3f;
    if (!_embedded) return false;
    Vector3 normal = _embedNormal, surface = _embedPos.Get() - normal * (_tipOffset - _embedDepth);
    return Physics::Raycast(
        surface + normal * Above, -normal, _embedDepth + Above, ~0u, Physics::Triggers::Ignore,
        [](const RaycastHit& hit) { return hit.collider->gameObject.GetInParents<EggTerrainSync>(); });
}

void TerrainSpike::ServerTickAnchor() {
    constexpr int AnchorMissesBeforeLoose = 2;
    SERVER_ONLY();
    if (!_embedded || ServerStillAnchored()) {
        _anchorMisses = 0;
    } else if (++_anchorMisses >= AnchorMissesBeforeLoose) {
        Vector3 place = _embedPos;
        LogInfo("[TerrainSpike] came loose: no flesh behind it for {} checks, at ({:.1f}, {:.1f}, {:.1f})",
                _anchorMisses, place.x, place.y, place.z);
        ServerComeLoose();
    }
}

void TerrainSpike::ServerComeLoose() {
    SERVER_ONLY();
    _anchorMisses = 0;
    if (_embedded) _embedded = false;
}

void TerrainSpike::OnEmbeddedChanged(const bool& was, const bool& is) {
    ApplyEmbeddedState();
    if (!was || is) return;
    SoundFX::PlayAt(_removeSound, transform.Position());
    PlayUnwind();
}

void TerrainSpike::ApplyEmbeddedState() {
    if (_embedded) {
        if (itemRigidbody && !itemRigidbody->IsKinematic())
            itemRigidbody->SetVelocity({}), itemRigidbody->SetAngularVelocity({});
        if (itemRigidbody) itemRigidbody->SetKinematic(true);
        StartDrive();
    } else {
        _drive.Cancel();
        _seated = false;
        if (itemRigidbody && !holder) itemRigidbody->SetKinematic(false);
    }
    SetProtectEffect(_embedded);
    SetIntensity(_embedded ? 1 : 0);
}
