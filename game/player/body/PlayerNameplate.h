// The name above another player's head. It faces the viewer, and fades with distance.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class Camera;
class CanvasGroup;
class Player;
class PlayerController;
class UiImage;
class UiText;

class PlayerNameplate : public Component {
    COMPONENT(PlayerNameplate, Component);

public:
    static bool& Hidden(); // all of them, on this peer

    void Init(Player& player);

protected:
    void Awake() override;
    void LateUpdate() override;
    void OnDestroy() override;

private:
    void ApplyName();
    void Show(float alpha);
    float TargetAlpha(const Camera& viewer) const;

    // Set in content.
    Ref<GameObject> followTarget; // the hips
    Vector3 worldOffset{0, 1.1f, 0};
    Ref<CanvasGroup> group;
    Ref<UiText> nameText;
    Ref<UiImage> speakingIcon;                 // shown while the player talks
    float fadeSpeed = 6;                       // of the alpha, 1/s
    float fullDistance = 12, maxDistance = 25; // fully visible up to here, and invisible from here on

    Ref<Player> _player;
    Ref<PlayerController> _controller; // whose name it follows
    float _alpha = 0;
};
