// A lever that players pull. It has no function of its own; others listen to it.
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "engine/objects/Tween.h"
#include "game/audio/SoundFX.h"

class Lever : public NetworkComponent {
    COMPONENT(Lever, NetworkComponent);

public:
    Event<> OnPulled;                       // on every peer
    std::function<bool()> ExtraCanInteract; // a machine's own condition, which it checks again when notified

    bool IsCoolingDown() const;
    void ServerPull(); // ignored if the last pull was too recent

protected:
    void Awake() override;

private:
    void RpcPull();
    void AnimatePull();

    // Set in the scene.
    Ref<GameObject> leverTransform; // the handle
    float pullAngle = 30;
    Vector3 rotateAxis{1, 0, 0}; // relative to the handle at rest
    float pullDuration = 0.15f, releaseDuration = 0.25f;
    Ease pullEase = Ease::OutQuad, releaseEase = Ease::InOutQuad;
    float cooldown = 0.5f; // seconds between pulls
    Sound pullSound;

    double lastPullTime = 0; // in GameTime
    Tween _tween;
    Quaternion restLocalRot;
};
