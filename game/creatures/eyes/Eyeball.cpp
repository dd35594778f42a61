/*
 * Takes one eye from burial to removal. Configure works out its poses from the place and direction
 * it was given and hides it, ComeOut then pushes it to the surface and opens the lids, and Shut
 * closes them and destroys the object. Both routines write the same position and lids, so they
 * share _moving and the retreat stops the emergence first. A strike, the server's word and the end
 * of the event all lead to RetractAndDestroy, which acts once.
 */
#include "game/creatures/eyes/Eyeball.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/SphereCollider.h"
#include "engine/render/SkinnedMeshRenderer.h"
#include "game/effects/HitEffectsManager.h"

COMPONENT_CLASS(Eyeball) {
    FIELDS(bounds, eye, upperLid, lowerLid, burialRadii, emergeAmount, emergeTime, shrinkTime,
           holdShutTimeout, emergeCurve, overshootRadii, settleTime, shimmyRadii, timingVariation,
           upperLidOpenAngle, lowerLidOpenAngle, lidHingeAxis, lidOpenTime, lidCloseTime, lidDelayRange,
           struckSound, struckEffect, struckLidCloseTime, struckRetractTime, eyeMesh, shiftShapeIndex,
           irisShapeIndex, shiftRange, shiftSpeed, irisIdle, irisSeen, irisDistanceRange, blendResponse,
           trackViewer, seeDistance, retargetInterval, requireLineOfSight, sightOrigin, sightBlockers,
           targetHeightOffset, searchCone, searchInterval, searchLookSpeed, lookSpeed, trackFromLidOpen,
           maxLookAngle, rootFollow, rootLookSpeed);
}

static float Smooth(float t) { return SmoothStep(0, 1, t); }

// Uses the largest axis of the local scale, whatever its sign: a collider radius of 0.5 under a
// scale of (1, -2, 1) gives 1.
float Eyeball::PrefabRadius() const {
    Vector3 scale = transform.LocalScale();
    return bounds ? bounds->Radius() * Max(Abs(scale.x), Max(Abs(scale.y), Abs(scale.z))) : 0;
}

// Valid once Configure has set _rest. The large factor magnifies tiny differences, so peers agree
// only if they place the eye at exactly the same position. Subtracting the floor keeps negative
// waves in range: -2.3 becomes 0.7.
float Eyeball::Hash(float seed) const {
    float wave =
        Sin(_rest.x * 12.9898f + _rest.y * 78.233f + _rest.z * 37.719f + seed * 19.191f) * 43758.547f;
    return wave - std::floor(wave);
}

void Eyeball::Awake() {
    for (auto [part, name] : {std::pair(bounds ? &bounds->gameObject : nullptr, "bounds"),
                              {eye.Get(), "eye"},
                              {upperLid.Get(), "upperLid"},
                              {lowerLid.Get(), "lowerLid"}})
        if (!part) LogError("Eyeball: '{}' is not assigned", name);
    for (auto [index, name] : {std::pair(&shiftShapeIndex, "shift"), {&irisShapeIndex, "iris"}}) {
        // Without a mesh both indices become -1, and the next test then stops before it would
        // dereference the mesh.
        if (!eyeMesh || !eyeMesh->mesh) *index = -1;
        if (*index < 0 || size_t(*index) < eyeMesh->mesh->blendShapes.size()) continue;
        LogError("Eyeball: {} blend shape index {} is out of range, {} has {}.", name, *index,
                 eyeMesh->gameObject.name, eyeMesh->mesh->blendShapes.size());
        *index = -1;
    }
    _iris = irisIdle;
}

void Eyeball::Configure(Vector3 outward, float scaleMultiplier, std::function<void()> onStruck) {
    _onStruck = std::move(onStruck);
    if (outward.SqrLength() > 1e-6f) _outward = outward.Normalized();
    transform.SetLocalScale(transform.LocalScale() * Max(scaleMultiplier, 0.001f));
    transform.SetRotation(Facing(_outward));
    // Measured after the scaling, so that burial, overshoot and shimmy grow with this eye. Without
    // a collider the multiplier itself serves as the radius.
    _radius = bounds ? PrefabRadius() : Max(scaleMultiplier, 0.001f);

    _rest = transform.Position();
    // With a radius of 0.5 and the default settings the eye hides 1.2 behind its rest point and
    // comes out to 0.18 behind it.
    _buried = _rest - _outward * (burialRadii * _radius);
    _emerged = Lerp(_buried, _rest, emergeAmount);
    _right = Cross(_outward, Vector3::Up());
    // An eye facing straight up or down has no cross product with the up vector, so another axis
    // has to stand in.
    if (_right.SqrLength() < 1e-4f) _right = Cross(_outward, Vector3::Forward());
    _right = _right.Normalized();
    _up = Cross(_outward, _right).Normalized();
    _shimmyAxis = Quaternion::AngleAxis(Hash(71) * 360, _outward) * _right;
    _noiseSeed = 1000 * Hash(113);
    _pace = 1 - timingVariation + 2 * timingVariation * Hash(17);

    transform.SetPosition(_buried);
    // The rotations the lids have now count as shut. They must be read before SetLids turns the
    // lids for the first time.
    if (upperLid) _upperShut = upperLid->transform.LocalRotation();
    if (lowerLid) _lowerShut = lowerLid->transform.LocalRotation();
    SetLids(0);
    if (eye) eye->transform.SetRotation(Facing(_outward));
}

void Eyeball::SetLids(float open) {
    _lidsOpen = Clamp01(open);
    Vector3 hinge = lidHingeAxis.SqrLength() > 1e-6f ? lidHingeAxis.Normalized() : Vector3::Right();
    auto turn = [&](const Ref<GameObject>& lid, Quaternion shut, float angle) {
        if (lid) lid->transform.SetLocalRotation(Quaternion::AngleAxis(angle * _lidsOpen, hinge) * shut);
    };
    turn(upperLid, _upperShut, upperLidOpenAngle);
    turn(lowerLid, _lowerShut, lowerLidOpenAngle);
}

// Coming out

// Pushes out too far, settles, and opens.
Routine Eyeball::ComeOut(float delay) {
    if (delay > 0) co_await Seconds{double(delay)};
    Vector3 over = _emerged + _outward * (overshootRadii * _radius);
    float push = Max(0.01f, emergeTime * _pace), settle = Max(0.01f, settleTime * _pace);
    for (float t = 0; t < push; t += Time::Delta()) {
        // The shimmy is zero at both ends of the push, so the eye starts at its buried place and
        // passes into settling without a jump.
        transform.SetPosition(LerpUnclamped(_buried, over, emergeCurve.Evaluate(t / push)) +
                              Shimmy(t / push));
        co_await NextFrame{};
    }
    for (float t = 0; t < settle; t += Time::Delta()) {
        transform.SetPosition(Lerp(over, _emerged, Smooth(t / settle)));
        co_await NextFrame{};
    }
    transform.SetPosition(_emerged);

    float wait = Lerp(lidDelayRange.x, lidDelayRange.y, Hash(0)), open = Max(0.01f, lidOpenTime * _pace);
    if (wait > 0) co_await Seconds{double(wait)};
    for (float t = 0; t < open; t += Time::Delta()) {
        SetLids(Smooth(t / open));
        co_await NextFrame{};
    }
    SetLids(1);
}

Vector3 Eyeball::Shimmy(float share) const {
    // One and a half swings that die away: halfway through, the sine is -1 and the fade 0.25, so
    // the eye is a quarter of the full width off to one side.
    float left = 1 - Clamp01(share);
    return _shimmyAxis * (left * left * Sin(3 * Pi * share) * Max(shimmyRadii, 0) * _radius);
}

// Going away

void Eyeball::Struck() {
    // The peer that strikes doesn't wait for the server. When the close message comes back,
    // DriveOff finds the eye already retracting and repeats neither sound nor effect.
    if (_retracting) return;
    if (_onStruck) _onStruck();
    DriveOff();
}

void Eyeball::DriveOff() {
    if (_retracting) return;
    // Shut reads this as it starts, so it has to be set before the retreat begins.
    _drivenOff = true;
    SoundFX::PlayAt(struckSound, transform.Position());
    if (HitEffectsManager* effects = HitEffectsManager::Instance())
        effects->PlayProfile(struckEffect.get(), transform.Position(), _outward);
    RetractAndDestroy();
}

void Eyeball::RetractAndDestroy() {
    if (std::exchange(_retracting, true)) return;
    _moving.Stop();
    _moving = StartRoutine(Shut());
}

// A struck eye flinches back. Others wait until the flesh around them has healed.
Routine Eyeball::Shut() {
    // Closes from the current opening, as the eye may be struck while its lids are still moving.
    float close = _drivenOff ? struckLidCloseTime : lidCloseTime, from = _lidsOpen;
    for (float t = 0; t < close; t += Time::Delta()) {
        SetLids(from * (1 - t / close));
        co_await NextFrame{};
    }
    SetLids(0);

    Vector3 place = transform.Position(), size = transform.LocalScale();
    if (_drivenOff) {
        for (float t = 0; t < struckRetractTime; t += Time::Delta()) {
            transform.SetPosition(Lerp(place, _buried, Smooth(t / struckRetractTime)));
            co_await NextFrame{};
        }
    } else {
        // A flag, so healing that finishes while the lids are still closing isn't missed. The
        // timeout lets the eye go even if no word of healing comes.
        for (float t = 0; t < holdShutTimeout && !_healed; t += Time::Delta()) co_await NextFrame{};
        for (float t = 0; t < shrinkTime; t += Time::Delta()) {
            transform.SetLocalScale(size * (1 - t / shrinkTime));
            co_await NextFrame{};
        }
    }
    Destroy(gameObject);
}
