#include "game/events/damage/LabFlood.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/Renderer.h"
#include "game/events/damage/BurstPipe.h"
#include "game/fleet/robots/CollectorBot.h"

COMPONENT_CLASS(LabFlood) {
    FIELDS(waterPlane, waterRenderer, dryLevel, maxDepth, riseRate, drainRate, displayResponse,
           snapThreshold);
}

bool LabFlood::IsSubmerged(Vector3 point) {
    const LabFlood* flood = Instance();
    return flood && flood->IsFlooded() && point.y < flood->SurfaceY();
}

void LabFlood::Awake() {
    sendInterval = 0.25f; // the water rises slowly
    if (Instance()) {
        LogError("[LabFlood] duplicate LabFlood '{}'", gameObject.name);
        return SetEnabled(false);
    }
    *s_instance = this;
    if (!waterPlane) LogError("[LabFlood] 'waterPlane' is not assigned.");
    if (!waterRenderer && waterPlane) waterRenderer = waterPlane->GetInChildren<Renderer>(true);
    if (!waterRenderer) LogError("[LabFlood] No renderer found for the water plane.");
    ShowWater();
}

void LabFlood::OnClientStart() {
    _shown = _depth;
    ShowWater();
}

void LabFlood::ServerFollowPipes() {
    if (LabFlood* flood = Instance()) flood->SetFlooding(BurstPipe::AnyLeaking());
}

void LabFlood::SetFlooding(bool flooding) {
    SERVER_ONLY();
    _target = flooding ? maxDepth : 0;
}

void LabFlood::ServerRestore(float depth, bool flooding) {
    SERVER_ONLY();
    SetFlooding(flooding);
    _depth = _shown = IsFinite(depth) ? Clamp(depth, 0.0f, maxDepth) : 0;
    ShowWater();
}

void LabFlood::Update() {
    if (IsServer()) {
        _depth = MoveTowards(_depth, _target, (_depth < _target ? riseRate : drainRate) * Time::Delta());
        CollectorBot::ServerShowWater(ServerHighestY());
    }
    if (_shown == _depth) return;
    _shown += (_depth - _shown) * Approach(displayResponse, Time::Delta());
    if (Abs(_depth - _shown) < 1e-4f) _shown = _depth;
    ShowWater();
}

void LabFlood::OnDepthChanged() {
    if (Abs(_depth - _shown) > snapThreshold) _shown = _depth;
}

void LabFlood::ShowWater() {
    if (!waterPlane || !waterRenderer) return;
    Vector3 place = waterPlane->transform.Position();
    waterPlane->transform.SetPosition({place.x, SurfaceY(), place.z});
    waterRenderer->SetEnabled(IsFlooded());
}
