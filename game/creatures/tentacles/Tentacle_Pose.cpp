#include "engine/math/Noise.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/creatures/tentacles/Tentacle.h"
#include "game/player/Player.h"

void Tentacle::Pose(float delta) {
    if (!_space || (!_grabTarget && !target)) return;
    // A limp body is held in a different place than one on its feet.
    const Transform& aim = _grabTarget ? _grabTarget->GrabAnchor() : target->transform;
    FollowTarget(aim.Position(), delta);
    Vector3 goal = _space->ToLocalPoint(_reachPoint), way = goal - _anchor;
    float emerged = (_emerging ? emergeCurve : retractCurve).Evaluate(_extend);
    if (_holds && _grabTarget) { // it sinks no faster than its victim, whom friends see a moment late
        emerged = Max(emerged, Min(1, way.Length() / _totalLength));
        goal = goal + way.Normalized() * ((1 - emerged) * _totalLength);
    }
    LayArc(goal, delta);
    Wave(delta);
    Reach(goal);
    if (_holds) StayAboveFloor();
    Slide(emerged);
    BlendProxies(delta);
    SetBones();
    SetThickness(delta);
}

void Tentacle::SetGrabTarget(Player* grabbed, bool holds) {
    _grabTarget = grabbed;
    if (std::exchange(_holds, holds) != holds && holds) _floor = FloorBelow();
}

void Tentacle::FollowTarget(Vector3 aim, float delta) {
    if (!std::exchange(_reaches, true)) _reachPoint = aim;
    constexpr float HoldLerp = 40; // it doesn't let go
    _reachPoint = Lerp(_reachPoint, aim, Approach(_holds ? HoldLerp : reachLerp, delta));
}

// The arc: as long as the arm, from its root through the goal

void Tentacle::LayArc(Vector3 goal, float delta) {
    float distance = Distance(goal, _anchor);
    Vector3 way = distance < 1e-4f ? _outward : (goal - _anchor) / distance;
    _headings.assign(_lengths.size(), way);
    if (distance < 1e-4f || distance >= _totalLength) return; // straight ahead

    float angle = SolveArcAngle(distance / _totalLength), radius = _totalLength / angle;
    Vector3 axis = FindBendAxis(way, delta);
    Vector3 centre = (_anchor + goal) / 2 - Cross(axis, way).Normalized() * (radius * Cos(angle / 2));
    Vector3 spoke = _anchor - centre;
    auto turned = [&](float by) { return centre + Quaternion::AngleAxis(by * RadToDeg, axis) * spoke; };
    if (Distance(turned(angle), goal) > Distance(turned(-angle), goal)) angle = -angle;

    Vector3 from = _anchor;
    float length = 0;
    for (size_t i = 0; i < _lengths.size(); ++i) {
        length += _lengths[i];
        Vector3 to = turned(angle * length / _totalLength);
        if ((to - from).SqrLength() > 1e-8f) _headings[i] = (to - from).Normalized();
        from = to;
    }
}

// The angle of an arc whose ends are this far apart, as a share of its length
float Tentacle::SolveArcAngle(float chordShare) const {
    float low = 0.001f, high = 1.8f * Pi;
    for (int i = 0; i < 24; ++i) {
        float middle = (low + high) / 2, half = middle / 2;
        (Sin(half) / half > chordShare ? low : high) = middle;
    }
    return (low + high) / 2;
}

// It bends out of the hole, and doesn't flip over when the goal crosses its axis.
Vector3 Tentacle::FindBendAxis(Vector3 way, float delta) {
    Vector3 axis = Cross(way, _outward);
    if (axis.SqrLength() < 1e-5f) axis = ProjectOnPlane(_bendAxis, way);
    if (axis.SqrLength() < 1e-5f) axis = Cross(way, _sideways);
    if (axis.SqrLength() < 1e-5f) axis = Cross(way, Vector3::Forward());
    axis = axis.Normalized();
    if (_bendAxis.SqrLength() >= 1e-6f) {
        Vector3 smooth = ProjectOnPlane(Slerp(_bendAxis, axis, Approach(bendAxisLerp, delta)), way);
        if (smooth.SqrLength() > 1e-6f) axis = smooth.Normalized();
    }
    return _bendAxis = axis;
}

// Making it look alive

// The bends grow towards the tip.
void Tentacle::Wave(float delta) {
    _wavePhase += waveSpeed * delta * _waveSpeedFactor * 2 * Pi;
    auto noise = [&](float at) {
        return 2 * GradientNoise(at + _noiseSeed.x, 0.15f * _wavePhase + _noiseSeed.y) - 1;
    };
    _points[0] = _anchor;
    for (size_t i = 0; i < _lengths.size(); ++i) {
        Vector3 heading = _headings[i], side = Cross(heading, _sideways);
        if (side.SqrLength() < 1e-6f) side = Cross(heading, Vector3::Forward());
        side = side.Normalized();
        float wave = _wavePhase - waveLength * float(i);
        float bend = bendAmplitude * float(i + 1) / float(_lengths.size());
        float across = bend * (Sin(wave) + noiseAmount * noise(0.3f * float(i)));
        float along = bend * (Sin(1.3f * wave + 1.1f) + noiseAmount * noise(0.3f * float(i) + 5));
        Quaternion turn = Quaternion::AngleAxis(across, Cross(heading, side).Normalized()) *
                          Quaternion::AngleAxis(along, side);
        _points[i + 1] = _points[i] + (turn * heading).Normalized() * _lengths[i];
    }
}

// Alternately pulls the tip to the goal and the root back into its hole.
void Tentacle::Reach(Vector3 goal) {
    if (Distance(goal, _anchor) > _totalLength) goal = _anchor + (goal - _anchor).Normalized() * _totalLength;
    auto pull = [&](size_t point, size_t towards, float length) {
        _points[point] = _points[towards] + (_points[point] - _points[towards]).Normalized() * length;
    };
    for (int pass = 0; pass < reachIterations && Distance(_points.back(), goal) >= 1e-3f; ++pass) {
        _points.back() = goal;
        for (size_t i = _lengths.size(); i-- > 0;) pull(i, i + 1, _lengths[i]);
        _points[0] = _anchor;
        for (size_t i = 0; i < _lengths.size(); ++i) pull(i + 1, i, _lengths[i]);
    }
}

// Otherwise a player it holds would be dragged through the floor, as an arm holding somebody collides with nothing.
void Tentacle::StayAboveFloor() {
    constexpr float Body = 1; // how far it hangs down
    for (Vector3& point : _points) {
        Vector3 place = _space->ToWorldPoint(point);
        if (place.y < _floor + Body) point = _space->ToLocalPoint({place.x, _floor + Body, place.z});
    }
}

// Coming out of the hole

// Half emerged, half of it is below the anchor, along its own curve. Above 1, it shoots out beyond its reach.
void Tentacle::Slide(float emerged) {
    _buried = (1 - emerged) * burrowDepthScale;
    if (Abs(_buried) <= 1e-5f) return;
    _slid.clear();
    float length = -_buried * _totalLength;
    _slid.push_back(PointAlong(length));
    for (float segment : _lengths) _slid.push_back(PointAlong(length += segment));
    _points[0] = _slid[0];
    for (size_t i = 0; i < _lengths.size(); ++i) {
        Vector3 way = _slid[i + 1] - _slid[i];
        _points[i + 1] = _points[i] + (way.SqrLength() > 1e-10f ? way.Normalized() : _outward) * _lengths[i];
    }
}

Vector3 Tentacle::PointAlong(float length) const {
    if (length <= 0) return _points[0] + _outward * length;
    size_t i = 0;
    while (i + 1 < _lengths.size() && length > _lengths[i]) length -= _lengths[i++];
    return LerpUnclamped(_points[i], _points[i + 1], length / Max(_lengths[i], 1e-6f));
}

// The bones

// Each bone turns only as much as the chain bends there, so that the skin doesn't twist.
void Tentacle::SetBones() {
    Quaternion turn;
    for (size_t i = 0; i < bones.size(); ++i) {
        if (!bones[i]) continue;
        size_t segment = std::min(i, _lengths.size() - 1);
        Vector3 way = _points[segment + 1] - _points[segment];
        if (way.SqrLength() > 1e-8f)
            turn = Quaternion::FromToRotation(turn * _restDirections[segment], way) * turn;
        bones[i]->transform.SetLocalPose(_points[i], turn * _restRotations[i]);
    }
}

// Deep in its hole, it is as thin as a thread. Otherwise its root would stick out on the other side of the egg.
void Tentacle::SetThickness(float delta) {
    constexpr float ThinFrom = 0.3f, ThinTo = 0.5f, Thread = 0.001f; // the depths in arm lengths
    _pulsePhase += pulseSpeed * delta * _pulseSpeedFactor * 2 * Pi;
    float depth = _buried;
    for (size_t i = 0; i < bones.size(); ++i) {
        float pulse = 1 + pulseAmplitude * Sin(_pulsePhase - pulseWavelength * float(i));
        float thickness = Clamp((ThinTo - depth) / (ThinTo - ThinFrom), Thread, 1.0f);
        if (bones[i]) bones[i]->transform.SetLocalScale(_restScales[i] * (pulse * thickness));
        if (i < _lengths.size()) depth -= _lengths[i] / _totalLength;
    }
}
