// The pictures that people have on the players' platform.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

class Texture;

namespace SteamAvatarLoader {
// Answers at once when it can, else when the picture has arrived. None when there is no platform or no
// picture.
void Request(uint64_t steamId, std::function<void(const std::shared_ptr<Texture>&)> onLoaded);
}
