// Carries an animator's parameters from the peer that moves it to all others: from the object's owner, or
// from the server when it has none. It stands beside the animator.
#pragma once

#include "engine/animation/AnimationName.h"
#include "engine/net/NetworkComponent.h"

class Animator;

// What the parameters were, in the controller's order.
struct AnimatorValues {
    uint32_t number = 0; // grows
    std::vector<float> values;
    RECORD(AnimatorValues);
};

class NetworkAnimator : public NetworkComponent {
    COMPONENT(NetworkAnimator, NetworkComponent);

public:
    // Like the animator's, and the others see it too. For the peer that moves it.
    void SetTrigger(AnimationName parameter);

protected:
    void Awake() override;
    void Update() override;

private:
    bool MovesHere() const;
    void SendValues(bool rest);
    void CmdChange(AnimatorValues values);
    void CmdRest(AnimatorValues values);
    void RpcChange(AnimatorValues values) { Receive(values); }
    void RestChanged() { Receive(_rest); }
    void CmdTrigger(uint32_t parameter);
    void RpcTrigger(uint32_t parameter);
    void Receive(const AnimatorValues& values);

    Sync<AnimatorValues> _rest{this, &NetworkAnimator::RestChanged}; // joiners begin with it

    Ref<Animator> _animator;
    AnimatorValues _last; // sent or received
    bool _isChanging = false;
    double _nextSend = 0;
};
