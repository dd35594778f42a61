// A player's body while it is limp: knocked out, asleep, or after a long fall.
//
// Its physical skeleton only exists from going limp until getting up, so that standing players cost nothing. The
// player's own peer simulates it; on the others, NetworkRagdollSync moves its bones. The player's object stays where
// the body went limp, and moves to where the body is lying when it gets up.
//
//     RagdollStateController.cpp         going limp, and getting up
//     RagdollStateController_Forces.cpp  what throws, holds and pulls the limp body
#pragma once

#include "engine/animation/HumanBone.h"
#include "engine/math/Quaternion.h"
#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "engine/objects/Routine.h"

#include <vector>

class GettingUp;
class PlayerCharacter;
class RagdollAnimator;
class Rigidbody;

enum class RagdollMode : int32_t { Powered, Ragdoll, Recovering }; // animated, limp, or in between

class RagdollStateController : public Component {
    COMPONENT(RagdollStateController, Component);

public:
    float recoveryBlendTime = 0.4f; // the player stands still for half of it
    float footSettleTime = 0.2f;    // in which the body then reaches its full height
    float groundContactProbeDistance = 0.45f;

    RagdollMode Mode() const { return _mode; }
    bool IsRagdolled() const { return _mode == RagdollMode::Ragdoll; }
    bool IsBlendingFromRagdoll() const;
    float RecoveryProgress() const; // 0 limp, 1 on its feet
    float RecoveryYaw() const { return _recoveryYaw; }
    bool HasRagdollHitGround() const;

    // Null while the body isn't limp.
    Transform* Hips() const { return BoneOf(HumanBone::Hips); }
    Transform* Head() const { return BoneOf(HumanBone::Head); }
    const std::vector<Ref<Rigidbody>>& Bones() const {
        return _bones;
    } // in the same order on all peers, parents first

    void GoRagdoll(bool fromRest); // fromRest: without its current speed
    void ForceRecover();           // where it is lying

    // A limp skeleton in the visible pose.
    RagdollAnimator& MakeLimpSkeleton(Transform* parent, Vector3 velocity,
                                      std::vector<Ref<Rigidbody>>& bones) const;

    void ApplyImpulseAtPoint(Vector3 impulse, Vector3 worldPoint);
    void LaunchRagdoll(Vector3 velocity, float spin);
    void MoveRagdoll(Vector3 position); // at once, with the hips at that place

    // Something carries the body by its hips, until it lets go or is destroyed.
    void BeginHold(GameObject& target, bool passThroughWorld);
    bool RetargetHold(GameObject& target);
    bool IsHeld() const { return _holdTarget && _moving.IsRunning(); }
    void EndHold();
    // Puts the body on a bed, in an arc: on its back, with the head in the direction of the rotation.
    void PullHips(Vector3 worldTarget, Quaternion rotation);

protected:
    void Awake() override;
    void Update() override;

private:
    Transform* BoneOf(HumanBone bone) const;
    float ComputeRecoveryYaw() const;
    Vector3 GetRagdollFootGroundPosition() const;
    Routine Hold();
    Routine Pull(Vector3 worldTarget, Quaternion rotation);
    Rigidbody* TakeHips(bool passThroughWorld); // from the simulation; null if it doesn't move them here
    void LetGo();

    Ref<PlayerCharacter> _character;
    Ref<GettingUp> _gettingUp;
    Ref<GameObject> _skeleton;
    std::vector<Ref<Rigidbody>> _bones;

    RagdollMode _mode = RagdollMode::Powered;
    float _recoveryTimer = 0, _recoveryYaw = 0;
    Quaternion _bodyFromHips; // the upright body's rotation, relative to the hips

    Ref<GameObject> _holdTarget;
    bool _holdPassThrough = false;
    RoutineHandle _moving; // being held or pulled
};
