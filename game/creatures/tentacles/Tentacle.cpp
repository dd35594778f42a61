/*
 * Runs an arm's life from measuring its bones to sliding out, back in and being destroyed. Awake
 * records the chain at rest and switches the component off if it is unusable; Start then adapts
 * the speed to the arm's size. Emerge and Retract only set a direction and a delay. LateUpdate
 * does the moving, by shifting _extend between 0 and 1 before it poses the chain.
 */
#include "game/creatures/tentacles/Tentacle.h"

#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/effects/HitEffectsManager.h"
#include "game/player/Player.h"

COMPONENT_CLASS(Tentacle) {
    FIELDS(bones, bendAmplitude, waveSpeed, waveLength, noiseAmount, motionVariation, speedVariation,
           sizeSpeedBias, pulseAmplitude, pulseSpeed, pulseWavelength, target, reachIterations, bendAxisLerp,
           reachLerp, emergeDuration, emergeCurve, retractDuration, retractCurve, burrowDepthScale,
           emergeSound, retractSound, emergeEffect, startEmerged, baseRadius, physicsCollision, proxyLayer,
           solidMask, proxyRadiusFactor, proxySkipRoot, trackStiffness, trackDamping, proxyMaxSpeed);
}

float Tentacle::BaseRadius() const {
    Vector3 scale = transform.LocalScale();
    return baseRadius * Max(Abs(scale.x), Max(Abs(scale.y), Abs(scale.z)));
}

GameObject& Tentacle::Tip() const { return bones.empty() || !bones.back() ? gameObject : *bones.back(); }

float Tentacle::WorldLength() const { return _space ? _totalLength * Abs(_space->WorldScale().x) : 0; }

Quaternion Tentacle::GetSpawnRotation(Vector3 worldOutward, float roll) const {
    if (worldOutward.SqrLength() < 1e-6f || bones.size() < 2 || !bones.front() || !bones.back())
        return transform.Rotation();
    const Transform& root = bones.front()->transform;
    Vector3 chain = bones.back()->transform.LocalPosition() - root.LocalPosition();
    if (!root.Parent() || chain.SqrLength() < 1e-8f) return transform.Rotation();
    // The bones' positions are in their parent's space, so the chain's direction goes through the
    // world into the arm's own space. The arm's current rotation thereby cancels out.
    Vector3 own = transform.ToLocalDirection(root.Parent()->ToWorldDirection(chain.Normalized()));
    Vector3 outward = worldOutward.Normalized();
    // The right-hand rotation aims the arm first; rolling about the outward axis afterwards can't
    // spoil the aim.
    return Quaternion::AngleAxis(roll, outward) * Quaternion::FromToRotation(own, outward);
}

// Setting up

void Tentacle::Awake() {
    // Start divides by this, so it must not be near zero. A scale set between Awake and Start
    // counts as the arm's size.
    _authoredScale = Abs(transform.LocalScale().x) > 1e-4f ? transform.LocalScale().x : 1;
    if (!MeasureChain()) return SetEnabled(false);
    if (!target) LogError("Tentacle: 'target' not assigned");
    VaryMotion();
    Pose(0);
}

bool Tentacle::MeasureChain() {
    auto fail = [](const std::string& why) { return LogError("Tentacle: {}", why), false; };
    if (bones.size() < 2) return fail("needs at least 2 bones");
    for (size_t i = 0; i < bones.size(); ++i) {
        if (!bones[i]) return fail(fmt::format("'bones[{}]' is null", i));
        const Transform& bone = bones[i]->transform;
        _restRotations.push_back(bone.LocalRotation());
        _restScales.push_back(bone.LocalScale());
        _points.push_back(bone.LocalPosition());
    }
    _space = bones[0]->transform.Parent();
    if (!_space) return fail("bones have no parent transform");
    for (const Ref<GameObject>& bone : bones)
        if (bone->transform.Parent() != _space) {
            LogError("Tentacle: bones don't share a parent");
            break;
        }
    for (size_t i = 0; i + 1 < _points.size(); ++i) {
        Vector3 way = _points[i + 1] - _points[i];
        _lengths.push_back(way.Length());
        _totalLength += way.Length();
        _restDirections.push_back(way.SqrLength() > 1e-8f ? way.Normalized() : Vector3::Forward());
    }
    if (_totalLength < 1e-4f) return fail("total chain length ~0, bones co-located");
    _anchor = _points.front();
    _outward = (_points.back() - _anchor).Normalized();
    if (_outward == Vector3()) _outward = Vector3::Up();
    // Needs an axis that isn't nearly parallel to _outward; within about 26 degrees of vertical,
    // Right takes over.
    _sideways = Abs(Dot(_outward, Vector3::Up())) < 0.9f ? Vector3::Up() : Vector3::Right();
    _headings.assign(_lengths.size(), _outward);
    return true;
}

// No two of them wriggle alike.
void Tentacle::VaryMotion() {
    Random& random = Dice();
    // At 0 every arm gets the same phases and speeds; at 1 a speedVariation of 0.15 gives factors
    // from 0.85 to 1.15.
    float vary = Clamp01(motionVariation);
    _wavePhase = random.Float(0, 2 * Pi) * vary;
    _pulsePhase = random.Float(0, 2 * Pi) * vary;
    _noiseSeed = Vector2(random.Float(0, 1000), random.Float(0, 1000)) * vary;
    _waveSpeedFactor = 1 + vary * random.Float(-speedVariation, speedVariation);
    _pulseSpeedFactor = 1 + vary * random.Float(-speedVariation, speedVariation);
}

void Tentacle::Start() {
    // Without _emerging, LateUpdate would start to pull the arm back in at once.
    if (startEmerged) _extend = 1, _emerging = true;
    float size = transform.LocalScale().x / _authoredScale;
    if (size > 1e-4f && sizeSpeedBias > 0) {
        // With a bias of 0.5, an arm of half the size moves 1.5 times as fast, and one of double
        // size 0.75 times.
        float faster = 1 + (1 / size - 1) * Clamp01(sizeSpeedBias);
        _waveSpeedFactor *= faster;
        _pulseSpeedFactor *= faster;
    }
    if (physicsCollision) BuildProxies();
    Pose(0);
}

// Coming out and going in

void Tentacle::Emerge(float delay) {
    // _extend is left alone, so an arm called out while it slides in turns round where it is.
    _emerging = true;
    _cuePlayed = false;
    _delay = Max(delay, 0);
}

void Tentacle::Retract(float delay) {
    _emerging = false;
    _cuePlayed = false;
    _delay = Max(delay, 0);
}

void Tentacle::RetractAndDestroy(float delay) {
    Retract(delay);
    _endsRetracted = true;
}

void Tentacle::LateUpdate() {
    float delta = Time::Delta();
    if (_delay > 0)
        _delay = Max(0, _delay - delta);
    else
        _emerging ? AdvanceEmerging(delta) : AdvanceRetracting(delta);
    // Tested even while a delay is running, so an arm that never came out is destroyed without
    // waiting.
    if (_endsRetracted && IsRetracted()) return Destroy(gameObject);
    Pose(delta);
}

void Tentacle::AdvanceEmerging(float delta) {
    // The cue waits for the first frame of movement after the delay, and an arm that is already
    // out stays silent.
    if (!IsEmerged() && !std::exchange(_cuePlayed, true)) {
        SoundFX::PlayAt(emergeSound, transform.Position());
        if (HitEffectsManager* effects = HitEffectsManager::Instance())
            effects->PlayProfile(emergeEffect.get(), transform.Position(),
                                 _space->ToWorldDirection(_outward));
    }
    _extend = MoveTowards(_extend, 1, delta / Max(emergeDuration, 0.01f));
}

void Tentacle::AdvanceRetracting(float delta) {
    if (!IsRetracted() && !std::exchange(_cuePlayed, true))
        SoundFX::PlayAt(retractSound, transform.Position());
    // The duration is for the full way: at 0.8 seconds, an arm that is half out needs 0.4.
    _extend = MoveTowards(_extend, 0, delta / Max(retractDuration, 0.01f));
}
