#include "game/facility/PushButton.h"

#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Tween.h"
#include "game/day/GamePause.h"

COMPONENT_CLASS(PushButton) {
    FIELDS(buttonTransform, pressDepth, pressDuration, releaseDuration, pressEase, releaseEase, cooldown,
           clickSound);
    RPC(RpcPress);
}

void PushButton::Awake() {
    if (buttonTransform) restLocalPos = buttonTransform->transform.LocalPosition();
}

bool PushButton::IsCoolingDown() const {
    return cooldown > 0 && GameTime::Now() - lastPressTime < double(cooldown);
}

void PushButton::ServerPress(Player* presser) {
    SERVER_ONLY();
    if (IsCoolingDown()) return;
    lastPressTime = GameTime::Now();
    Send<&PushButton::RpcPress>();
    OnServerPressed.Raise(presser);
}

void PushButton::RpcPress() {
    lastPressTime = GameTime::Now();
    AnimatePress();
    OnPressed.Raise();
}

void PushButton::AnimatePress() {
    if (!buttonTransform) return;
    GameObject& cap = *buttonTransform;
    CancelTweens(cap);
    SoundFX::PlayAt(clickSound, cap.transform.Position());
    auto move = [&cap](Vector3 position) { cap.transform.SetLocalPosition(position); };
    Vector3 pressed = restLocalPos - cap.transform.LocalRotation().Up() * pressDepth;
    StartTween(cap, cap.transform.LocalPosition(), pressed, pressDuration, move,
               {.ease = pressEase, .done = [this, pressed, move] {
                    StartTween(*buttonTransform, pressed, restLocalPos, releaseDuration, move,
                               {.ease = releaseEase});
                }});
}
