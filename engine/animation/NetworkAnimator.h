// Sends an animator's parameters from the peer that controls it to all others: from the object's owner, or
// from the server if it has none. It belongs on the animator's object.
#pragma once

#include "engine/animation/AnimationName.h"
#include "engine/net/NetworkComponent.h"

#include <deque>

class Animator;

// The parameters' values, in the controller's order.
struct AnimatorValues {
    uint32_t number = 0; // grows
    std::vector<float> values;
    RECORD(AnimatorValues);
};

class NetworkAnimator : public NetworkComponent {
    COMPONENT(NetworkAnimator, NetworkComponent);

public:
    // Like the animator's, but the others see it too. For the peer that controls it.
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

    Sync<AnimatorValues> _rest{this, &NetworkAnimator::RestChanged}; // joiners start with it

    Ref<Animator> _animator;
    AnimatorValues _last; // sent or received

    // Values waiting to be shown. The first are shown now, or are on their way to the second.
    struct Timed {
        double due;
        std::vector<float> values;
    };
    std::deque<Timed> _shown;
    bool _isChanging = false;
    double _nextSend = 0;
};
