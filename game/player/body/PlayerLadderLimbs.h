// Hands and feet on a ladder. A limb stays on its rung until the body has climbed away from it, and then takes a
// short step to the rung nearest to where it would like to be: one foot and one hand at a time.
//
// The owner's motor knows the ladder. On other peers, the body finds it with rays.
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/objects/Component.h"
#include "engine/objects/Event.h"

class Ladder;
class PlayerFootIK;
class PlayerHandIK;
class PlayerItemHolder;
class PlayerLadder;

class PlayerLadderLimbs : public Component {
    COMPONENT(PlayerLadderLimbs, Component);

public:
    // Metres, degrees and seconds. All rungs in the world are on one grid.
    float ladderRungSpacing = 0.5f, ladderRungVerticalOffset = 0.04f;
    float ladderFootHeight = 0.15f, ladderHandHeight = 1.5f;    // above the capsule's feet
    float ladderFootStagger = 0.15f, ladderHandStagger = 0.15f; // the left one is higher, the right one lower
    float ladderFootSpacing = 0.1f, ladderHandSpacing = 0.15f;  // from the middle of the ladder
    float ladderSurfaceOffset = 0.05f;
    Vector3 ladderFootRotationOffset{-15, 0, 0}, ladderLeftHandRotationOffset{0, 15, 0},
        ladderRightHandRotationOffset{0, -15, 0};
    float ladderStepThreshold = 0.3f, ladderStepDuration = 0.2f;
    float ladderFootStepPull = 0.06f, ladderHandStepPull = 0.08f; // away from the ladder while stepping
    float ladderIKBlendInSpeed = 3;                               // 1/s
    float ladderDetectRayDistance = 0.6f, ladderDetectHandRayHeight = 1.5f;

    Event<> LeftLadderFootStepped, RightLadderFootStepped;

    void SetLadder(PlayerLadder* ladder); // only on the owner's peer
    void SetItemHolder(PlayerItemHolder* holder);

    // Call once a frame. Returns false if the body isn't on a ladder; hands and feet are then free.
    bool Climb(bool inLadderStance, const Transform& motor, float deltaTime);
    void UpdateLadderIK(); // sets the same targets again, after the held items

    float SnapToRung(float height) const;

protected:
    void Awake() override;

private:
    struct Limb {
        bool isLeft;
        bool seeded = false, stepping = false;
        float rung = 0, nextRung = 0; // heights
        float stepTime = 0;           // 0 to 1
        float cooldown = 0;
        Vector3 from; // where the step began
        void Reset() { *this = {isLeft}; }
    };
    struct Pair { // two feet or two hands
        Limb &left, &right;
        float height, stagger, spacing, pull;
    };
    Pair Feet() {
        return {_leftFoot,         _rightFoot,        ladderFootHeight,
                ladderFootStagger, ladderFootSpacing, ladderFootStepPull};
    }
    Pair Hands() {
        return {_leftHand,         _rightHand,        ladderHandHeight,
                ladderHandStagger, ladderHandSpacing, ladderHandStepPull};
    }

    bool FindLadder(bool inLadderStance, const Transform& motor);
    bool IsFree(const Limb& hand) const; // not used by items
    float IdealHeight(const Pair& pair, const Limb& limb) const;
    Vector3 PlaceOn(const Pair& pair, const Limb& limb, float rung) const;
    Vector3 PlaceOf(const Pair& pair, const Limb& limb) const;
    bool Advance(const Pair& pair, Limb& limb, float deltaTime);
    void StepOne(const Pair& pair);
    void MoveHands(float deltaTime);
    void SetTargets();
    void HoldRung(const Limb& hand);
    void OpenHands();
    void Leave();

    Ref<PlayerFootIK> _footIK;
    Ref<PlayerHandIK> _handIK;
    Ref<PlayerLadder> _ladder;
    Ref<PlayerItemHolder> _itemHolder;

    // This frame's ladder, and the height of the climber's feet.
    Ref<Ladder> _remoteLadder;
    Vector3 _base, _normal{0, 0, 1};
    float _climbSpeed = 0, _lastHeight = 0;
    bool _isAtHandHeight = false;

    bool _wasOnLadder = false;
    float _blendWeight = 0;
    Limb _leftFoot{true}, _rightFoot{false}, _leftHand{true}, _rightHand{false};
    bool _heldItem[2] = {}; // in the previous frame, by `isLeft`
};
