// Another player in the crew list, and how loud they are here. The host can kick them.
#pragma once

#include "engine/ui/canvas/UiText.h"

class PlayerController;
class Slider;
class SteamAvatar;

class PlayerKickItem : public Component {
    COMPONENT(PlayerKickItem, Component);

public:
    const Ref<PlayerController>& Player() const { return _player; }
    void Bind(PlayerController& player, bool canKick);
    void Kick();

protected:
    void Awake() override;

private:
    // Set in content.
    Ref<SteamAvatar> _avatar;
    Ref<UiText> _name;
    Ref<GameObject> _kickButton;
    Ref<Slider> _voiceVolume;

    Ref<PlayerController> _player;
    uint64_t _volumeFor = 0; // the player's id, once it is known
};
