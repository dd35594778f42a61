// A button that players press. It has no function of its own; others listen to it.
//
//     button->OnPressed.Add(this, [this] { Open(); });
#pragma once

#include "engine/math/Ease.h"
#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "game/audio/SoundFX.h"
#include "game/notices/Tips.h"

class Player;

class PushButton : public NetworkComponent {
    COMPONENT(PushButton, NetworkComponent);

public:
    Event<> OnPressed;              // on every peer
    Event<Player*> OnServerPressed; // the player who pressed it, if known

    Tips::Tip whyUseless; // while pressing it would have no effect; separate on each peer

    bool IsCoolingDown() const;
    void ServerPress(Player* presser); // ignored if the last press was too recent

protected:
    void Awake() override;

private:
    void RpcPress();
    void AnimatePress();

    // Set in the scene.
    Ref<GameObject> buttonTransform; // the cap
    float pressDepth = 0.02f;
    float pressDuration = 0.1f, releaseDuration = 0.15f;
    Ease pressEase = Ease::OutQuad, releaseEase = Ease::OutBack;
    float cooldown = 0.5f; // seconds between presses
    Sound clickSound;

    double lastPressTime = 0; // in GameTime
    Vector3 restLocalPos;
};
