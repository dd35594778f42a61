// Values that change over time, and delayed calls. They belong to an object and end with it; deactivating the
// object doesn't stop them.
//
//     StartTween(gameObject, closedAngle, openAngle, 0.6f, [this](float angle) { SetAngle(angle); },
//                {.ease = Ease::OutBounce, .done = [this] { Latch(); }});
//     _hide = CallLater(gameObject, 2, [this] { panel->SetActive(false); });
//     _hide.Cancel();
//
// The first step comes after this frame's Update and has the start value; the last one has the exact end
// value, and then `done` runs. It never runs after Cancel. An error ends the tween.
#pragma once

#include "engine/math/Curve.h"
#include "engine/math/Ease.h"

#include <functional>
#include <memory>

class GameObject;

struct TweenOptions {
    Ease ease = Ease::Linear;
    Curve curve = {};      // used instead of the ease if it has keys; its time runs from 0 to 1
    float delay = 0;       // before the first step
    bool realTime = false; // continues while the game is paused
    bool pingPong = false; // back and forth for ever
    std::function<void()> done = {};
};

// A running tween or a pending call. Copies refer to the same one.
class Tween {
public:
    bool IsRunning() const;
    void Cancel();

    struct State;

private:
    friend Tween StartTween(GameObject&, float, std::function<void(float)>, TweenOptions);
    std::shared_ptr<State> _state;
};

// Calls `step` in each frame with the eased share of the way, from 0 to 1; some eases leave that range in
// between.
Tween StartTween(GameObject& owner, float seconds, std::function<void(float share)> step,
                 TweenOptions options = {});

// The same with values in between two others.
template <class T>
Tween StartTween(GameObject& owner, T from, std::type_identity_t<T> to, float seconds,
                 std::type_identity_t<std::function<void(T)>> step, TweenOptions options = {}) {
    return StartTween(
        owner, seconds,
        [from, to, step = std::move(step)](float share) {
            if constexpr (requires { from + (to - from) * share; })
                step(share == 1 ? to : from + (to - from) * share);
            else // colours and rotations
                step(share == 1 ? to : Lerp(from, to, share));
        },
        std::move(options));
}

Tween CallLater(GameObject& owner, float seconds, std::function<void()> call, bool realTime = false);

// All of that object's tweens and delayed calls.
void CancelTweens(GameObject& owner);
bool HasTweens(GameObject& owner);
