// An eye that opens in a pocket of the egg, looks around, stares at anyone who comes near, and closes when it is
// struck. Each peer has its own. Everything that differs from eye to eye is derived from its place and the game's time,
// so that all peers see the same.
//
//     Eyeball.cpp        coming out, opening and going
//     Eyeball_Gaze.cpp   what it looks at
#pragma once

#include "engine/math/Curve.h"
#include "engine/math/Quaternion.h"
#include "engine/objects/Component.h"
#include "engine/objects/Routine.h"
#include "game/audio/SoundFX.h"
#include "game/player/items/IStrikeable.h"

class Player;
class SkinnedMeshRenderer;
class SphereCollider;
struct HitEffectProfile;

class Eyeball : public Component, public IStrikeable {
    COMPONENT(Eyeball, Component);

public:
    // On the template
    float PrefabRadius() const; // 0 if it can't be determined
    Vector3 HeadOf(const Player& player) const;
    bool IsSeen(Vector3 centre, float radius, Vector3 outward, Vector3 head) const; // whether most of an eye there is

    // Once, right after it was created at the place where its centre will be
    void Configure(Vector3 outward, float scaleMultiplier, std::function<void()> onStruck);
    void Emerge(float delay) { _moving = StartRoutine(ComeOut(delay)); }

    void Struck();
    void OnToolStrike(Vector3, SwingToolKind) override { Struck(); }
    void DriveOff();
    void RetractAndDestroy();
    void OnSocketHealed() { _healed = true; }

    bool IsOpen() const { return _lidsOpen >= trackFromLidOpen && !_retracting; }
    Player* Watched() const { return _target.Get(); }

protected:
    void Awake() override;
    void Update() override;

private:
    Routine ComeOut(float delay);
    Routine Shut();
    Vector3 Shimmy(float share) const;
    void SetLids(float open);
    float Hash(float seed) const; // 0 to 1, the same for all eyes at this place

    static Quaternion Facing(Vector3 direction);
    void LookAt(Vector3 direction, float speed);
    bool IsHidden(Vector3 place, const Player& player) const;
    Player* FindTarget() const;
    Vector3 WatchDirection() const;
    Vector3 SearchDirection() const;
    void BlendShapes(float delta);

    // Set by the template
    Ref<SphereCollider> bounds;
    Ref<GameObject> eye, upperLid, lowerLid;
    float burialRadii = 2.4f; // how deep it hides
    float emergeAmount = 0.85f, emergeTime = 0.8f, shrinkTime = 0.5f;
    float holdShutTimeout = 5; // how long it waits for its socket to heal
    Curve emergeCurve = Curve::EaseInOut({0, 0}, {1, 1});
    float overshootRadii = 0.18f, settleTime = 0.35f, shimmyRadii = 0.07f;
    float timingVariation = 0.3f;
    float upperLidOpenAngle = 55, lowerLidOpenAngle = -55;
    Vector3 lidHingeAxis{1, 0, 0};
    float lidOpenTime = 0.4f, lidCloseTime = 0.28f;
    Vector2 lidDelayRange{0.05f, 0.5f};
    Sound struckSound;
    std::shared_ptr<HitEffectProfile> struckEffect;
    float struckLidCloseTime = 0.09f, struckRetractTime = 0.18f;
    Ref<SkinnedMeshRenderer> eyeMesh;
    int shiftShapeIndex = 0, irisShapeIndex = 1; // −1 if there is none
    Vector2 shiftRange{0, 100};
    float shiftSpeed = 0.35f;
    float irisIdle = 100;    // percent, with nobody to look at
    Vector2 irisSeen{50, 0}; // with somebody far away, and with somebody near
    Vector2 irisDistanceRange{20, 3};
    float blendResponse = 5;
    bool trackViewer = true;
    float seeDistance = 25, retargetInterval = 0.3f;
    bool requireLineOfSight = true;
    Ref<GameObject> sightOrigin; // if null, the eye
    std::vector<std::string> sightBlockers;
    float targetHeightOffset = 1.4f;
    float searchCone = 0.7f, searchInterval = 1.6f; // how far it looks around, and how often
    float searchLookSpeed = 7, lookSpeed = 4;
    float trackFromLidOpen = 0.95f;
    float maxLookAngle = 60;
    float rootFollow = 0.35f, rootLookSpeed = 1.6f; // the flesh around it turns too

    std::function<void()> _onStruck;
    Vector3 _outward{0, 0, 1}, _right{1, 0, 0}, _up{0, 1, 0}, _shimmyAxis{1, 0, 0};
    Vector3 _rest, _emerged, _buried;
    float _radius = 0.5f, _noiseSeed = 0, _pace = 1;
    Quaternion _upperShut, _lowerShut;
    float _lidsOpen = 0;
    bool _retracting = false, _drivenOff = false, _healed = false;
    RoutineHandle _moving;

    Ref<Player> _target;
    double _nextRetarget = 0;
    float _shift = 0, _iris = 0;
};
