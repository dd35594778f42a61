#include "game/facility/Lever.h"

#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/day/GamePause.h"

COMPONENT_CLASS(Lever) {
    FIELDS(leverTransform, pullAngle, rotateAxis, pullDuration, releaseDuration, pullEase, releaseEase,
           cooldown, pullSound);
    RPC(RpcPull);
}

void Lever::Awake() {
    if (leverTransform) restLocalRot = leverTransform->transform.LocalRotation();
}

bool Lever::IsCoolingDown() const {
    return cooldown > 0 && GameTime::Now() - lastPullTime < double(cooldown);
}

void Lever::ServerPull() {
    SERVER_ONLY();
    if (IsCoolingDown()) return;
    lastPullTime = GameTime::Now();
    Send<&Lever::RpcPull>();
}

void Lever::RpcPull() {
    lastPullTime = GameTime::Now();
    AnimatePull();
    OnPulled.Raise();
}

void Lever::AnimatePull() {
    if (!leverTransform) return;
    _tween.Cancel();
    GameObject& handle = *leverTransform;
    SoundFX::PlayAt(pullSound, handle.transform.Position());
    Quaternion pulled = restLocalRot * Quaternion::AngleAxis(pullAngle, rotateAxis);
    auto turn = [this, pulled](float share) {
        leverTransform->transform.SetLocalRotation(SlerpUnclamped(restLocalRot, pulled, share));
    };
    _tween = StartTween(handle, pullDuration, turn, {.ease = pullEase, .done = [this, turn] {
                                                         _tween = StartTween(*leverTransform, 1.0f, 0.0f,
                                                                             releaseDuration, turn,
                                                                             {.ease = releaseEase});
                                                     }});
}
