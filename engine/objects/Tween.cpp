#include "engine/objects/Tween.h"

#include "engine/objects/FrameOrder.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"

#include <algorithm>

struct Tween::State {
    Ref<GameObject> owner; // null once it has ended
    float seconds;
    std::function<void(float)> step;
    TweenOptions options;
    double time = 0; // since the first step, or since the delay started
    bool delayed = false, begun = false;

    void Advance() {
        // The first frame counts from 0, even after the delay.
        float delta = options.realTime ? Time::UnscaledDelta() : Time::Delta();
        constexpr double tolerance = 1e-6; // so that sums of frames add up to whole times
        if (!begun) {
            if (std::exchange(delayed, true)) time += double(delta);
            if (time < double(options.delay) - tolerance) return;
            time = 0;
        } else {
            time += double(delta);
        }
        begun = true;

        bool ends = !options.pingPong && time >= double(seconds) - tolerance;
        if (!Step(ends) || !ends || !owner) return;
        owner = nullptr;
        if (options.done) Peer::Current().Run("end of a tween", nullptr, options.done);
    }

    // Returns whether it succeeded.
    bool Step(bool ends) {
        if (!step) return true;
        float share = ends ? 1 : seconds > 0 ? float(time / double(seconds)) : 0;
        if (options.pingPong) share = 1 - Abs(1 - float(std::fmod(double(share), 2)));
        float eased = options.curve.HasKeys() ? options.curve.Evaluate(share) : Evaluate(options.ease, share);
        if (Peer::Current().Run("tween", nullptr, [&] { step(eased); })) return true;
        owner = nullptr;
        return false;
    }
};

namespace {

struct TweenList {
    std::vector<std::shared_ptr<Tween::State>> tweens; // in the order they were started

    void Advance() {
        // Tweens started by these wait for the next frame.
        for (size_t i = 0, count = tweens.size(); i < count; ++i) {
            std::shared_ptr<Tween::State> tween = tweens[i];
            if (tween->owner) tween->Advance();
        }
        std::erase_if(tweens, [](const auto& tween) { return !tween->owner; });
    }
};
PeerLocal<TweenList> s_tweens;

FrameHook s_advance(FrameStep::Tweens, "Tweens", [] { s_tweens->Advance(); });
}

bool Tween::IsRunning() const { return _state && _state->owner; }

void Tween::Cancel() {
    if (_state) _state->owner = nullptr;
}

// Many calls from a host start one, and a modified host could make millions.
static bool HasTooMany(GameObject& owner) {
    constexpr size_t Many = 10'000; // in total; with fewer, there is no need to count
    constexpr int Most = 1000;
    const auto& tweens = s_tweens->tweens;
    return tweens.size() >= Many &&
           std::ranges::count_if(tweens, [&](const auto& tween) { return tween->owner == &owner; }) >= Most;
}

Tween StartTween(GameObject& owner, float seconds, std::function<void(float)> step, TweenOptions options) {
    Tween tween;
    if (HasTooMany(owner)) return tween;
    tween._state = std::make_shared<Tween::State>(owner, seconds, std::move(step), std::move(options));
    s_tweens->tweens.push_back(tween._state);
    return tween;
}

Tween CallLater(GameObject& owner, float seconds, std::function<void()> call, bool realTime) {
    return StartTween(owner, 0, nullptr, {.delay = seconds, .realTime = realTime, .done = std::move(call)});
}

void CancelTweens(GameObject& owner) {
    for (const auto& tween : s_tweens->tweens)
        if (tween->owner == &owner) tween->owner = nullptr;
}

bool HasTweens(GameObject& owner) {
    return std::any_of(s_tweens->tweens.begin(), s_tweens->tweens.end(),
                       [&](const auto& tween) { return tween->owner == &owner; });
}
