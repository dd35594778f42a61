// The arm's poses for the lowest, the middle and the highest aim, and between them.
#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/scanner/ScanAim.h"
#include "game/scanner/ScannerArm.h"
#include "game/terrain/EggMeshGenerator.h"

// Angles in the arm's plane: 0 degrees points away from the axis and 90 points up along it.
static Vector2 Along(float degrees) { return {Cos(degrees * DegToRad), Sin(degrees * DegToRad)}; }

// Adds up the linkage from the shoulder. The forearm hangs from the upper arm, so its angle
// includes the shoulder's bend as well as the elbow's.
Vector2 ScannerArm::Pose::HeadOf(const ScannerArm& arm) const {
    return arm._shoulderAt + Vector2{0, lift} + Along(arm._upperArmAngle + shoulder) * arm._upperArm +
           Along(arm._forearmAngle + shoulder + elbow) * arm._forearm;
}

// A smooth way from a through b, in the middle, to c, which never overshoots.
static float Between(float a, float b, float c, float share) {
    // Slopes are per whole share, and each half covers 0.5 of it, hence the factor of 2. The
    // middle slope is the harmonic mean of both, or 0 where b is a turning point. From 0 through 1
    // to 4 the slopes are 2 and 6, and the middle one is 3.
    float first = 2 * (b - a), second = 2 * (c - b);
    float middle = first * second > 0 ? 2 / (1 / first + 1 / second) : 0;
    auto curve = [](float from, float to, float slopeFrom, float slopeTo, float u) {
        float u2 = u * u, u3 = u2 * u;
        // A cubic that starts at one value and ends at the other with the given slopes. These are
        // halved because u runs through only half of the share.
        return from * (2 * u3 - 3 * u2 + 1) + to * (3 * u2 - 2 * u3) + slopeFrom / 2 * (u3 - 2 * u2 + u) +
               slopeTo / 2 * (u3 - u2);
    };
    return share < 0.5f ? curve(a, b, first, middle, 2 * share) : curve(b, c, middle, second, 2 * share - 1);
}

ScannerArm::Pose ScannerArm::PoseAt(float share) const {
    auto blend = [&](float Pose::*part) { return Between(_low.*part, _middle.*part, _high.*part, share); };
    return {blend(&Pose::lift), blend(&Pose::shoulder), blend(&Pose::elbow)};
}

void ScannerArm::EnsurePoses(float lowest, float highest) {
    // Solving is repeated only when the limits change. The initial -1 matches no latitude from 0
    // to 1, so the first call solves too.
    if (_posesFor == Vector2(lowest, highest)) return;
    _posesFor = {lowest, highest};
    _low = Solve(lowest, 0, leanToShoulder);
    _middle = Solve((lowest + highest) / 2, 0.5f, leanAtMiddle);
    _high = Solve(highest, 1, leanToShoulder);
    // Blending 170 to -170 degrees directly would swing through 340, so -170 becomes 190. The
    // middle pose is fitted to the low one first, because the high one is then fitted to the
    // middle.
    for (float Pose::*angle : {&Pose::shoulder, &Pose::elbow}) { // the shorter way round
        _middle.*angle = _low.*angle + DeltaAngle(_low.*angle, _middle.*angle);
        _high.*angle = _middle.*angle + DeltaAngle(_middle.*angle, _high.*angle);
    }

    float nearest = gap, latitude = 0;
    // The poses in between are blended, not solved, so nothing has held the head at the gap there.
    // This samples 41 of them and only warns; the poses stay as they are.
    for (int i = 0; i <= 40; ++i) {
        float share = float(i) / 40, clearance = Clearance(PoseAt(share).HeadOf(*this));
        if (clearance < nearest) nearest = clearance, latitude = Lerp(lowest, highest, share);
    }
    if (nearest < 0.8f * gap)
        LogWarning("[ScannerArm] Head within {:.1f} m of the egg between key aims (height {:.2f}), gap {}.",
                   nearest, latitude, gap);
}

ScannerArm::Pose ScannerArm::Solve(float latitude, float share, float lean) const {
    Vector3 direction = ScanAim{0, latitude}.Direction(), surface = eggMesh->GetOuterPoint(direction);
    Vector2 target = InPlane(_eggToWorld.Point(surface));
    // InPlane takes points, not directions, so the normal is the difference between two points.
    Vector2 normal =
        (InPlane(_eggToWorld.Point(surface + eggMesh->GetSurfaceNormal(direction))) - target).Normalized();
    float above = Lerp(liftAboveLowScan, liftAboveHighScan, share);
    // Puts the shoulder the wanted height above the aim, as far as the lift allows. With the
    // shoulder at 50 and a low target at 15, it asks for 15 + 30 - 50 = -5.
    float travel = Clamp(target.y + above - _shoulderAt.y, liftMin, liftMax);
    Vector2 from = _shoulderAt + Vector2{0, travel}, toShoulder = (from - target).Normalized();

    // It leans towards the shoulder as far as it must to be within reach.
    float reach = 0.98f * (_upperArm + _forearm);
    auto spot = [&](float by) { return HeadSpot(target, normal, toShoulder, by); };
    auto reaches = [&](float by) { return Distance(spot(by), from) <= reach; };
    // Halves the range between a lean that is too far and one that reaches, 16 times, to stay near
    // the smallest that will do. If even a full lean doesn't reach, the lean stays at 1.
    if (!reaches(lean)) {
        float tooFar = lean;
        lean = 1;
        for (int i = 0; i < 16 && reaches(1); ++i) {
            float middle = (tooFar + lean) / 2;
            (reaches(middle) ? lean : tooFar) = middle;
        }
    }

    Vector2 way = spot(lean) - from;
    // The two segments can only form a triangle within these lengths; outside them the cosine
    // would leave Acos's range. For a spot out of reach, the arm stretches almost straight and
    // stops short.
    float distance = Clamp(way.Length(), Abs(_upperArm - _forearm) + 0.001f, _upperArm + _forearm - 0.001f);
    // The law of cosines gives the angle at the shoulder: an upper arm of 3, a forearm of 4 and a
    // distance of 5 give 0.6, or about 53 degrees.
    float cosine =
        (distance * distance + _upperArm * _upperArm - _forearm * _forearm) / (2 * distance * _upperArm);
    // The angle is added in all three poses, so the elbow stays on the same side of the line to
    // the head and doesn't flip between them.
    float upperArm = (Acos(cosine) + Atan2(way.y, way.x)) * RadToDeg;
    Vector2 forearm = way.Normalized() * distance - Along(upperArm) * _upperArm;
    float bent = DeltaAngle(_upperArmAngle, upperArm);
    // The bend at the shoulder already carries the forearm along, so the elbow only makes up what
    // is left.
    return {travel, bent, DeltaAngle(_forearmAngle + bent, Atan2(forearm.y, forearm.x) * RadToDeg)};
}

// In front of its target, and far enough out to keep clear of the egg.
Vector2 ScannerArm::HeadSpot(Vector2 target, Vector2 normal, Vector2 toShoulder, float lean) const {
    Vector2 way = Lerp(normal, toShoulder, lean).Normalized();
    Vector2 spot = target + way * gap;
    // Turns the height in the world into one along the ring's axis, which counts on that axis
    // being upright.
    spot.y = Max(spot.y, InPlane({0, minArmHeight, 0}).y);
    if (Clearance(spot) >= gap) return spot;
    // Moves straight outward, because a change of height could undo the minimum above. It steps by
    // the gap until it is clear, then narrows the last step down. The far end has been tested
    // clear, so that is what it returns.
    float near = spot.x, far = near;
    do far += gap;
    while (Clearance({far, spot.y}) < gap);
    for (int i = 0; i < 20; ++i) {
        float middle = (near + far) / 2;
        (Clearance({middle, spot.y}) < gap ? near : far) = middle;
    }
    return {far, spot.y};
}

// Measures to the nearest edge of the outline, not just its nearest corner. The distance has no
// sign for inside or outside.
float ScannerArm::Clearance(Vector2 point) const {
    float nearest = 1e9f;
    for (size_t i = 1; i < _outline.size(); ++i) {
        Vector2 from = _outline[i - 1], edge = _outline[i] - from;
        // The minimum avoids a division by zero where two outline points coincide.
        float share = Clamp01(Dot(point - from, edge) / Max(edge.SqrLength(), 1e-6f));
        nearest = Min(nearest, Distance(point, from + edge * share));
    }
    return nearest;
}
