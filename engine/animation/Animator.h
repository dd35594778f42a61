// Moves its object's descendants as a controller says: a body's bones, a gate's leaves.
//
// Each frame, after all updates, states advance and the pose is written, the clips' events call their
// operations, and then come the IK pass and OnAnimated. This happens even without a window.
//
// The pose in which the animator wakes up is the rest that clips start from. A body's bones are the objects
// named after a HumanBone.
#pragma once

#include "engine/animation/AnimatorController.h"
#include "engine/animation/HumanBone.h"
#include "engine/objects/Component.h"
#include "engine/objects/References.h"

// For components on an animator's object that bend its motion or follow it.
class AnimationListener {
public:
    virtual ~AnimationListener() = default;
    virtual void OnAnimatorIK() {} // the bones are where the animation put them; goals can be read and set
    virtual void OnAnimated() {}   // the pose is complete
};

// Where a hand or a foot should be.
struct LimbGoal {
    Vector3 position;
    Quaternion rotation;
    float positionWeight = 0, rotationWeight = 0;
};

// What the body looks at. The weights say how much of the way each part turns; `clamp` is the share of the
// half turn to each side that it leaves out.
struct LookGoal {
    Vector3 position;
    float weight = 0, body = 0, head = 1, eyes = 0, clamp = 0.5f;
};

// An object below an animator, as it was at rest.
struct AnimatedPart {
    Ref<GameObject> object;
    Vector3 position;        // relative to its parent
    Quaternion parent, turn; // relative to the animator
    RECORD(AnimatedPart);
};

class Animator : public Component {
    COMPONENT(Animator, Component);

public:
    std::shared_ptr<AnimatorController> controller;
    float speed = 1;

    // Parameters. Setting one that the controller lacks does nothing; it reads as 0 and false.
    bool Has(AnimationName parameter) const {
        return controller && controller->FindParameter(parameter) >= 0;
    }
    float GetFloat(AnimationName parameter) const;
    bool GetBool(AnimationName parameter) const { return GetFloat(parameter) != 0; }
    void SetFloat(AnimationName parameter, float value);
    void SetFloat(AnimationName parameter, float target, float dampTime, float deltaTime);
    void SetBool(AnimationName parameter, bool value) { SetFloat(parameter, value); }
    void SetTrigger(AnimationName parameter) { SetFloat(parameter, 1); } // until a transition uses it

    // The state's name; during a transition, the new state's.
    AnimationName State(size_t layer = 0) const;
    bool IsInTransition(size_t layer = 0) const;
    float NormalizedTime(size_t layer = 0) const;             // 1 at the clip's end; a loop keeps counting
    float StateSpeed(size_t layer = 0) const;                 // 1: as fast as its clips were made
    float StateLength(size_t layer = 0) const;                // in seconds, at speed 1
    void Play(AnimationName state, float normalizedTime = 0); // at once; unknown states are ignored

    // Advances by that time now, events included; 0 just writes the pose.
    void Advance(float seconds);
    // Back to the beginning: rest, initial states, initial values.
    void Rebind();
    // Shows a moment of any clip, until the next frame that animates.
    void Sample(const AnimationClip& clip, float seconds);

    // Null if the body lacks it. Works on a template too.
    Transform* Bone(HumanBone bone) const;
    Quaternion RestOf(HumanBone bone) const; // its rotation at rest, relative to its parent

    // For OnAnimatorIK. Until it is set, a limb's goal is where the animation has it, with weights of 0.
    LimbGoal leftFoot, rightFoot, leftHand, rightHand;
    LookGoal look;

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;

private:
    friend struct Animators;

    using Part = AnimatedPart;
    struct Layer {
        int state = 0;
        double time = 0;      // cycles of its motion
        bool begins = true;   // nothing of it has been shown yet
        float transition = 0; // seconds left
        float pace = 1, length = 0;
    };
    struct Share {
        const AnimatorController::Motion* motion;
        float weight;
    };

    void Bind(); // if the controller has changed
    const Part* FindPart(const std::string& name) const;

    void AdvanceLayer(size_t index, float seconds);
    void Enter(size_t layer, int state, double time, float over);
    bool Applies(const AnimatorController::Transition& transition, const Layer& layer) const;
    void Flatten(const AnimatorController::Motion& motion, float weight);
    void RaiseEvents(const AnimationClip& clip, double from, double to);
    void MixLayer(size_t index);
    void FadeDifference(float seconds);
    void WritePose(const std::vector<const Part*>& parts, const Pose& pose) const;

    void BeginGoals();
    void SolveGoals();
    void SolveLimb(const LimbGoal& goal, HumanBone upper, HumanBone lower, HumanBone end, float hinge);
    void KeepShown(HumanBone bone);
    void SolveLook();
    void TurnTowardsLook(std::initializer_list<HumanBone> bones, float share);

    std::vector<Part> _rest; // all descendants, depth-first
    const Part* _bones[size_t(HumanBone::Count)] = {};

    std::shared_ptr<AnimatorController> _bound;
    std::vector<const Part*> _parts;    // as numbered by the controller
    std::vector<float> _values, _rates; // of the parameters, and how fast damped ones change
    std::vector<Layer> _layers;

    // What is shown. A transition starts from the last pose: its difference from the new state fades away.
    Pose _pose, _difference;
    std::vector<Quaternion> _shown;   // the last pose's turns, with limbs where their goals put them
    float _fade = 0, _fadeLength = 0; // seconds left, and in total
    bool _takesDifference = false;    // from the next pose

    std::vector<Share> _shares; // of the clips in a layer's motion
    PoseMix _mix;
    Pose _layerPose;
};
