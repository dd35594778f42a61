#include "game/deposits/YolkUnrest.h"

#include "engine/effects/Decal.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/objects/Tween.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "game/deposits/YolkSpecimen.h"
#include "game/effects/JiggleWobble.h"

COMPONENT_CLASS(YolkUnrest) {
    FIELDS(body, crack, shadow, light, radius, turnSpeed, startInterval, startStrength, brightness);
}

void YolkUnrest::Awake() {
    _yolk = gameObject.Get<YolkSpecimen>();
    _wobble = gameObject.Get<JiggleWobble>();
}

// Joiners see as many cracks as everyone else.
void YolkUnrest::Start() {
    for (int i = 0; i < _yolk->Strikes(); ++i) {
        Vector3 way = Dice().OnSphere();
        Crack(transform.Position() + Vector3(way.x, Abs(way.y), way.z) * radius);
    }
}

void YolkUnrest::Crack(Vector3 point) {
    if (_cracks >= _yolk->Strikes()) return;
    ++_cracks;
    _flare = 1;
    Vector3 way = (point - transform.Position()).Normalized();
    if (way == Vector3()) way = Vector3::Up();
    Quaternion inward =
        Quaternion::LookRotation(-way, Abs(way.y) < 0.9f ? Vector3::Up() : Vector3::Forward());
    Random& random = Dice();
    GameObject& made = Instantiate(*crack, &body->transform);
    made.transform.SetPose(transform.Position() + way * radius,
                           inward * Quaternion::Euler(0, 0, random.Float(0, 360)));
    made.Get<Decal>()->textureOffset = {random.Value(), random.Value()};
}

// It moves to the viewer's side, as whatever comes out would otherwise be a dark shape before it.
void YolkUnrest::LeaveLight() {
    constexpr float Brightness = 4, Duration = 3, BehindEye = 0.7f, Farthest = 3;
    GameObject& lamp = light->gameObject;
    lamp.transform.SetParent(nullptr);
    if (const Camera* eye = Camera::Main()) {
        Vector3 way = eye->transform.Position() - transform.Position();
        lamp.transform.SetPosition(transform.Position() +
                                   way.Normalized() * Min(way.Length() + BehindEye, Farthest));
    }
    StartTween(lamp, Brightness, 0, Duration,
               [lamp = light](float intensity) { lamp->intensity = intensity; },
               {.ease = Ease::InQuad, .done = [&lamp] { Destroy(lamp); }});
    SetEnabled(false); // otherwise it would dim the lamp until the yolk is gone
}

void YolkUnrest::Update() {
    float delta = Time::Delta(), unrest = _yolk->Damage();
    auto now = [unrest](Vector2 range) { return Lerp(range.x, range.y, unrest); };
    _turn += now(turnSpeed) * delta;
    shadow->transform.SetLocalRotation(Quaternion::Euler(30 * Sin(_turn * 0.021f) - 45, _turn, 0));

    Random& random = Dice();
    if ((_untilStart -= delta) <= 0) {
        _untilStart = now(startInterval) * random.Float(0.7f, 1.3f);
        _wobble->Impulse(random.OnSphere(), now(startStrength));
        _flare = Max(_flare, 0.6f);
    }
    _flare = Max(0, _flare - 2.5f * delta);
    light->intensity = brightness * unrest * (0.4f + _flare);
}
