// Carries an animator's parameters from the peer that moves it to all others: from the object's owner, or
// from the server when it has none. It stands beside the animator.
#pragma once

#include "engine/animation/AnimationName.h"
#include "engine/net/NetworkComponent.h"

#include <deque>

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
    void Follow();

    Sync<AnimatorValues> _rest{this, &NetworkAnimator::RestChanged}; // joiners begin with it

    Ref<Animator> _animator;
    AnimatorValues _last; // sent or received

    // What is on its way to be shown: the first one is shown now, or the way from it to the second.
    struct Timed {
        double due;
        std::vector<float> values;
    };
    std::deque<Timed> _shown;
    bool _isChanging = false;
    double _nextSend = 0;
};
