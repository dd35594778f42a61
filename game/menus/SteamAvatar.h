// Somebody's picture from Steam, in the raw image beside it. Nothing is drawn while there is none.
#pragma once

#include "engine/objects/Component.h"

#include <optional>

class SteamAvatar : public Component {
    COMPONENT(SteamAvatar, Component);

public:
    void Show(uint64_t steamId);

private:
    std::optional<uint64_t> _shownFor;
};
