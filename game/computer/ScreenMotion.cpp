#include "game/computer/ScreenMotion.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Tween.h"
#include "engine/ui/canvas/CanvasGroup.h"

void ScreenMotion::Fade(CanvasGroup& group, float alpha, float seconds) {
    CancelTweens(group.gameObject);
    StartTween(group.gameObject, group.alpha, alpha, seconds, [&group](float now) { group.alpha = now; },
               {.ease = Ease::OutQuad});
}

void ScreenMotion::Pulse(Component& element, float scale, float seconds) {
    CancelTweens(element.gameObject);
    StartTween(element.gameObject, seconds, [&element, scale](float share) {
        float grown = share < 0.4f ? Evaluate(Ease::OutQuad, share / 0.4f)
                                   : 1 - Evaluate(Ease::InQuad, (share - 0.4f) / 0.6f);
        element.transform.SetLocalScale(Vector3::One() * Lerp(1, scale, grown));
    });
}
