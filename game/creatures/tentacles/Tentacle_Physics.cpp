#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Time.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/SphereCollider.h"
#include "engine/physics/joints/ConfigurableJoint.h"
#include "game/creatures/tentacles/Tentacle.h"
#include "game/player/Player.h"
#include "game/shell/EggShellManager.h"
#include "game/terrain/EggTerrain.h"

// A sphere for each bone, held to its neighbours by joints.
void Tentacle::BuildProxies() {
    int layer = Layers::Number(proxyLayer);
    if (layer <= 0) return LogError("Tentacle: 'proxyLayer' is Default (0), physics collision disabled");
    _builtLength = WorldLength();
    if (_builtLength < 0.05f || _builtLength > 200)
        return LogError("Tentacle: bad world length {:.3f}, physics collision disabled", _builtLength);

    float scale = _builtLength / _totalLength;
    _firstLoose = size_t(Clamp(RoundToInt(proxySkipRoot * float(_lengths.size())), 1, int(_lengths.size())));
    for (size_t i = 0; i < bones.size(); ++i) {
        GameObject& proxy = GameObject::Create(fmt::format("{}_Proxy{}", gameObject.name, i));
        proxy.SetLayer(layer);
        proxy.transform.SetPosition(bones[i]->transform.Position());
        float spacing = (_lengths[i > 0 ? i - 1 : 0] + _lengths[std::min(i, _lengths.size() - 1)]) / 2;
        auto& sphere = proxy.Add<SphereCollider>();
        sphere.SetSphere({}, Clamp(scale * spacing * proxyRadiusFactor, 0.01f, 2.0f));
        sphere.SetEnabled(false);
        auto& body = proxy.Add<Rigidbody>();
        body.useGravity = false;
        body.freezeRotation = {1, 1, 1};
        body.interpolate = body.continuous = true;
        body.maxSpeed = proxyMaxSpeed;
        body.SetKinematic(true);
        if (i > 0) {
            auto& joint = proxy.Add<ConfigurableJoint>();
            joint.connected = _proxies[i - 1].body;
            joint.findsConnectedAnchor = false;
            joint.xMotion = joint.yMotion = joint.zMotion = JointMotion::Limited;
            joint.linearLimit = scale * _lengths[i - 1];
        }
        _proxies.push_back({body, sphere, proxy.transform.Position()});
    }
}

void Tentacle::OnDestroy() {
    for (const Proxy& proxy : _proxies)
        if (proxy.body) Destroy(proxy.body->gameObject);
}

// Only a fully extended arm collides with things, and never with the egg it grows from, or anyone it holds.
void Tentacle::BlendProxies(float delta) {
    if (_proxies.empty()) return;
    constexpr int FramesPerLook = 4; // checks for the egg, in turns
    bool isOut = _extend >= 0.99f && !_holds;
    _physicsShare = MoveTowards(_physicsShare, isOut ? 1 : 0, 5 * delta);
    for (size_t i = 0; i < _proxies.size(); ++i) {
        Proxy& proxy = _proxies[i];
        if (!proxy.body) continue;
        proxy.target = _space->ToWorldPoint(_points[i]);
        bool isLoose = _physicsShare > 0.001f && i >= _firstLoose;
        if (proxy.body->IsKinematic() == isLoose) {
            proxy.body->SetKinematic(!isLoose);
            if (isLoose) {
                proxy.body->Teleport(proxy.target, {});
                proxy.body->SetVelocity({});
            }
        }
        if (isOut && isLoose && (Time::FrameNumber() + int64_t(i)) % FramesPerLook == 0)
            proxy.isClear = !IsInsideEgg(proxy.target, proxy.sphere->Radius());
        bool isSolid = isOut && isLoose && proxy.isClear;
        if (proxy.sphere->IsEnabled() != isSolid) proxy.sphere->SetEnabled(isSolid);
        if (isLoose)
            _points[i] = Lerp(_points[i], _space->ToLocalPoint(proxy.body->Position()), _physicsShare);
    }
}

static bool IsOfEgg(const Collider& collider) {
    return collider.gameObject.GetInParents<EggTerrain>() ||
           collider.gameObject.GetInParents<EggShellManager>();
}

bool Tentacle::IsInsideEgg(Vector3 point, float radius) const {
    Collider* found[8];
    size_t count =
        Physics::OverlapSphere(point, radius, found, Layers::Mask(solidMask), Physics::Triggers::Ignore);
    return std::any_of(found, found + count, [](const Collider* each) { return IsOfEgg(*each); });
}

float Tentacle::FloorBelow() const {
    auto isFloor = [](const RaycastHit& hit) { return !hit.Body() && !IsOfEgg(*hit.collider); };
    RaycastHit floor;
    bool hits = Physics::Raycast(transform.Position(), -Vector3::Up(), floor, Physics::Anywhere,
                                 Physics::UsualLayers, Physics::Triggers::Ignore, isFloor);
    return hits ? floor.point.y : -Physics::Anywhere;
}

void Tentacle::FixedUpdate() {
    for (const Proxy& proxy : _proxies) {
        if (!proxy.body) continue;
        Vector3 way = proxy.target - proxy.body->Position();
        if (proxy.body->IsKinematic()) {
            proxy.body->MoveTo(proxy.target, {});
        } else if (way.Length() > 2 * _builtLength) { // flung away
            proxy.body->Teleport(proxy.target, {});
            proxy.body->SetVelocity({});
        } else {
            proxy.body->AddForce(way * trackStiffness - proxy.body->Velocity() * trackDamping,
                                 ForceMode::Acceleration);
        }
    }
}
