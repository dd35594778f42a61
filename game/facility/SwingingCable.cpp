#include "game/facility/SwingingCable.h"

#include "engine/base/Log.h"
#include "engine/math/Noise.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/render/MeshRenderer.h"

COMPONENT_CLASS(SwingingCable) {
    FIELDS(start, end, slack, segments, startOut, endOut, flipStart, flipEnd, swingFrequency, swingDamping,
           swingAmount, sway, teleportDistance);
}

void SwingingCable::Awake() {
    if (!start) LogError("[SwingingCable] no Start pin");
    if (!end) LogError("[SwingingCable] no End pin");
    _seed = Dice().Float(0, 100);
    _renderer = gameObject.Get<MeshRenderer>();
    if (_renderer && _renderer->mesh) _line.emplace(*_renderer, 2);
}

void SwingingCable::OnEnable() {
    if (start && end && _line) Reset();
}

void SwingingCable::Reset() {
    _length = Distance(start->transform.Position(), end->transform.Position()) + slack;
    _offset = _velocity = {};
    _lastRest = RestSagPoint();
    _points.resize(size_t(segments > 4 ? segments : 4) + 1);
    _ready = true;
    Draw(false);
}

// As deep as a shallow arc of this length hangs.
Vector3 SwingingCable::RestSagPoint() const {
    Vector3 a = start->transform.Position(), b = end->transform.Position();
    float span = Distance(a, b);
    float sag = span > 0.001f && span < _length ? Sqrt(3 * span * (_length - span) / 8) : 0;
    return (a + b) * 0.5f - Vector3(0, sag, 0);
}

void SwingingCable::LateUpdate() {
    if (!_ready || !start || !end) return;
    Vector3 rest = RestSagPoint();
    bool isVisible = _renderer->WasVisible();
    if (isVisible && Distance(rest, _lastRest) <= teleportDistance && Time::Delta() > 0)
        Swing(rest, Min(Time::Delta(), 1 / 30.0f));
    else
        _offset = _velocity = {};
    _lastRest = rest;
    if (isVisible) Draw(true);
}

void SwingingCable::Swing(Vector3 rest, float deltaTime) {
    _offset -= (rest - _lastRest) * swingAmount;
    float omega = 2 * Pi * swingFrequency;
    _velocity += (_offset * (-omega * omega) - _velocity * (2 * swingDamping * omega)) * deltaTime;
    _offset += _velocity * deltaTime;
}

// A cubic curve through the lowest point, or one that leaves the pins in their directions; the swing moves its
// middle.
void SwingingCable::Draw(bool sways) {
    Vector3 bump = _offset;
    if (sways && sway > 0) {
        float time = float(Time::Now() * 0.35);
        bump.x += (GradientNoise(_seed, time) - 0.5f) * 2 * sway;
        bump.z += (GradientNoise(time, _seed) - 0.5f) * 2 * sway;
    }
    Vector3 a = start->transform.Position(), b = end->transform.Position();
    Vector3 lowest = _lastRest * 2 - (a + b) * 0.5f;
    auto handle = [&](const Ref<GameObject>& pin, float out, bool flips) {
        if (out <= 0) return (lowest - pin->transform.Position()) * (2 / 3.0f);
        return pin->transform.Forward() * (3 * out * (flips ? -1 : 1));
    };
    Vector3 nearA = a + handle(start, startOut, flipStart), nearB = b + handle(end, endOut, flipEnd);
    bump.y += Min(_lastRest.y - (a.y + 3 * nearA.y + 3 * nearB.y + b.y) / 8, 0); // it never bends upwards

    for (size_t i = 0; i < _points.size(); ++i) {
        float u = float(i) / float(_points.size() - 1);
        u = u / 2 + u * u * (3 - 2 * u) / 2; // more points near the pins
        float r = 1 - u, middle = u * r;
        Vector3 point = a * (r * r * r) + nearA * (3 * u * r * r) + nearB * (3 * u * u * r) +
                        b * (u * u * u) + bump * (64 * middle * middle * middle);
        _points[i] = transform.ToLocalPoint(point);
    }
    _line->LayAlong(_points, 0);
}
