// Somebody's Steam picture, in the raw image on the same object. Nothing is drawn until there is one.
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
