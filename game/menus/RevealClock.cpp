#include "game/menus/RevealClock.h"

#include "engine/math/Scalar.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/CanvasGroup.h"

Routine RevealClock::Play(float seconds, std::function<void(float share)> step) {
    for (float elapsed = 0, whole = seconds * pacing; elapsed < whole;) {
        co_await NextFrame{};
        elapsed += Time::Delta() * speed;
        if (step && elapsed < whole) step(elapsed / whole);
    }
    if (step) step(1);
}

Routine RevealClock::Pop(CanvasGroup& group, float overshoot) {
    constexpr float Seconds = 0.32f;
    group.gameObject.SetActive(true);
    co_await Play(Seconds, [&](float share) {
        group.alpha = Min(1, 2 * share);
        group.transform.SetLocalScale(Vector3::One() * (1 + overshoot * Sin(share * Pi)));
    });
}
