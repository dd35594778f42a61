// A player's body while it is limp: knocked out, asleep, or fallen from high up.
//
// Its physical skeleton exists from the moment it goes limp until it gets up, so that those who stand cost
// nothing. The player's own peer simulates it; on the others its bones are moved by NetworkRagdollSync. The
// player's object stays where the body went limp, and comes to where it lies when it gets up.
//
//     RagdollStateController.cpp         going limp, and getting up
//     RagdollStateController_Forces.cpp  what throws, holds and pulls the limp body
#pragma once

#include "engine/animation/HumanBone.h"
#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "engine/objects/Routine.h"

#include <vector>

class GettingUp;
class PlayerCharacter;
class RagdollAnimator;
class Rigidbody;

enum class RagdollMode : int32_t { Powered, Ragdoll, Recovering }; // moved by its animation, limp, or between

class RagdollStateController : public Component {
    COMPONENT(RagdollStateController, Component);

public:
    float recoveryBlendTime = 0.4f; // half of it the player stands still
    float footSettleTime = 0.2f;    // in which the body then comes to its full height
    float groundContactProbeDistance = 0.45f;

    RagdollMode Mode() const { return _mode; }
    bool IsRagdolled() const { return _mode == RagdollMode::Ragdoll; }
    bool IsBlendingFromRagdoll() const;
    float RecoveryProgress() const; // 0 limp, 1 on its feet
    float RecoveryYaw() const { return _recoveryYaw; }
    bool HasRagdollHitGround() const;

    // None while the body is not limp.
    Transform* Hips() const { return BoneOf(HumanBone::Hips); }
    Transform* Head() const { return BoneOf(HumanBone::Head); }
    const std::vector<Ref<Rigidbody>>& Bones() const {
        return _bones;
    } // the same on all peers, parents first

    void GoRagdoll(bool fromRest); // else it keeps the speed that it had
    void ForceRecover();           // where it lies

    // A limp skeleton in the pose that is seen.
    RagdollAnimator& MakeLimpSkeleton(Transform* parent, Vector3 velocity,
                                      std::vector<Ref<Rigidbody>>& bones) const;

    void ApplyImpulseAtPoint(Vector3 impulse, Vector3 worldPoint);
    void LaunchRagdoll(Vector3 velocity, float spin);
    void MoveRagdoll(Vector3 position); // at once, with the hips there

    // Something carries the body by its hips, until it lets go or is gone.
    void BeginHold(GameObject& target, bool passThroughWorld);
    bool RetargetHold(GameObject& target);
    bool IsHeld() const { return _holdTarget && _moving.IsRunning(); }
    void EndHold();
    // Lays the body onto a place, in an arc: a bed.
    void PullHips(Vector3 worldTarget);

protected:
    void Awake() override;
    void Update() override;

private:
    Transform* BoneOf(HumanBone bone) const;
    float ComputeRecoveryYaw() const;
    Vector3 GetRagdollFootGroundPosition() const;
    Routine Hold();
    Routine Pull(Vector3 worldTarget);
    Rigidbody* TakeHips(bool passThroughWorld); // from the simulation; none if it does not move them here
    void LetHipsGo();

    Ref<PlayerCharacter> _character;
    Ref<GettingUp> _gettingUp;
    Ref<GameObject> _skeleton;
    std::vector<Ref<Rigidbody>> _bones;

    RagdollMode _mode = RagdollMode::Powered;
    float _recoveryTimer = 0, _recoveryYaw = 0;
    Vector3 _chestNormal; // where the chest looks, seen from the hips

    Ref<GameObject> _holdTarget;
    bool _holdPassThrough = false;
    RoutineHandle _moving; // the hold or the pull
};
