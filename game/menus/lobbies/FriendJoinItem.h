// A friend whose game can be joined: picture, name and a button to join.
#pragma once

#include "engine/ui/canvas/UiText.h"

class SteamAvatar;

class FriendJoinItem : public Component {
    COMPONENT(FriendJoinItem, Component);

public:
    void Init(uint64_t friendId, uint64_t lobbyId);
    uint64_t FriendId() const { return _friendId; }
    void Join();

private:
    // Set in content.
    Ref<SteamAvatar> _avatar;
    Ref<UiText> _name;

    uint64_t _friendId = 0, _lobbyId = 0;
};
