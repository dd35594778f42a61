// Another player in the list of the crew. The host can send it away.
#pragma once

#include "engine/ui/canvas/UiText.h"

class PlayerController;

class PlayerKickItem : public Component {
    COMPONENT(PlayerKickItem, Component);

public:
    const Ref<PlayerController>& Player() const { return _player; }
    void Bind(PlayerController& player, bool canKick);
    void Kick();

private:
    // Set in content.
    Ref<UiText> _name;
    Ref<GameObject> _kickButton;

    Ref<PlayerController> _player;
};
