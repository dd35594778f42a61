// An arm that comes out of a hole, sways, reaches for something and slides back in. Each peer has its own: they are in
// the same places for everyone, but wriggle differently.
//
//     Tentacle.cpp           coming out and going back in
//     Tentacle_Pose.cpp      the shape of its chain of bones
//     Tentacle_Physics.cpp   what it pushes, and what pushes it
//
// The whole chain is calculated in the space of the bones' parent.
#pragma once

#include "engine/math/Curve.h"
#include "engine/math/Quaternion.h"
#include "engine/objects/Component.h"
#include "game/audio/SoundFX.h"

class Player;
class Rigidbody;
class SphereCollider;
struct HitEffectProfile;

class Tentacle : public Component {
    COMPONENT(Tentacle, Component);

public:
    float emergeDuration = 1, retractDuration = 0.8f;
    Ref<GameObject> target; // what it reaches for while there is nobody to grab

    // Also works on the template.
    float BaseRadius() const;
    // The rotation for a new arm to grow in that direction, rolled by this many degrees
    Quaternion GetSpawnRotation(Vector3 worldOutward, float roll) const;

    GameObject& Tip() const;
    float WorldLength() const;
    bool IsEmerged() const { return _extend >= 0.999f; }
    bool IsRetracted() const { return _extend <= 0.001f; }

    // A player to reach for, or one it already holds; null returns it to the usual target.
    void SetGrabTarget(Player* grabbed, bool holds = false);
    void Emerge(float delay = 0);
    void Retract(float delay = 0);
    void RetractAndDestroy(float delay);

protected:
    void Awake() override;
    void Start() override;
    void FixedUpdate() override;
    void LateUpdate() override;
    void OnDestroy() override;

private:
    bool MeasureChain();
    void VaryMotion();
    void AdvanceEmerging(float delta);
    void AdvanceRetracting(float delta);

    // Pose
    void Pose(float delta);
    void FollowTarget(Vector3 aim, float delta);
    void LayArc(Vector3 goal, float delta);
    Vector3 FindBendAxis(Vector3 way, float delta);
    float SolveArcAngle(float chordShare) const;
    void Wave(float delta);
    void Reach(Vector3 goal);
    void StayAboveFloor();
    void Slide(float emerged);
    Vector3 PointAlong(float length) const;
    void SetBones();
    void SetThickness(float delta);

    // Physics
    void BuildProxies();
    void BlendProxies(float delta);
    bool IsInsideEgg(Vector3 point, float radius) const;
    float FloorBelow() const; // the floor's height

    // Set by the template
    std::vector<Ref<GameObject>> bones; // from root to tip, all with the same parent
    float bendAmplitude = 12, waveSpeed = 1.5f, waveLength = 0.8f; // degrees, per second, radians per bone
    float noiseAmount = 0.4f;
    float motionVariation = 1, speedVariation = 0.15f; // from arm to arm
    float sizeSpeedBias = 0.5f;                        // how much faster small ones move
    float pulseAmplitude = 0, pulseSpeed = 1.5f, pulseWavelength = 0.7f;
    int reachIterations = 4;
    float bendAxisLerp = 6, reachLerp = 7; // how fast it follows, per second
    Curve emergeCurve{{{0, 0}, {0.65f, 1.12f}, {1, 1}}}, retractCurve = Curve::EaseInOut({0, 0}, {1, 1});
    float burrowDepthScale = 1; // how deep it hides, in arm lengths
    Sound emergeSound, retractSound;
    std::shared_ptr<HitEffectProfile> emergeEffect;
    bool startEmerged = false;
    float baseRadius = 0.15f;
    bool physicsCollision = true;
    std::string proxyLayer;             // of the spheres that push things
    std::vector<std::string> solidMask; // layers of the egg, which they mustn't touch
    float proxyRadiusFactor = 0.6f;     // relative to the distance between two bones
    float proxySkipRoot = 0.3f;         // the share of the arm that nothing can move
    float trackStiffness = 600, trackDamping = 49, proxyMaxSpeed = 12;

    // The chain at rest
    Transform* _space = nullptr;
    std::vector<float> _lengths; // of its segments
    float _totalLength = 0;
    std::vector<Quaternion> _restRotations;
    std::vector<Vector3> _restScales, _restDirections;
    Vector3 _anchor, _outward, _sideways;
    float _authoredScale = 1;

    // Its current shape
    std::vector<Vector3> _points, _headings, _slid;
    Ref<Player> _grabTarget;
    Vector3 _reachPoint; // in the world
    bool _reaches = false, _holds = false;
    float _floor = 0; // while it holds somebody
    Vector3 _bendAxis;
    float _wavePhase = 0, _pulsePhase = 0, _waveSpeedFactor = 1, _pulseSpeedFactor = 1;
    Vector2 _noiseSeed;

    float _extend = 0; // 0 to 1
    float _buried = 0; // how deep its root is below the anchor, in arm lengths
    bool _emerging = false, _cuePlayed = false, _endsRetracted = false;
    float _delay = 0;

    struct Proxy {
        Ref<Rigidbody> body;
        Ref<SphereCollider> sphere;
        Vector3 target;       // in the world
        bool isClear = false; // of the egg
    };
    std::vector<Proxy> _proxies; // one for each bone
    size_t _firstLoose = 0;      // the ones before it only follow
    float _builtLength = 0;      // in the world
    float _physicsShare = 0;     // how much they determine the pose
};
