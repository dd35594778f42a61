// People's pictures on the players' platform.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

class Texture;

namespace SteamAvatarLoader {
// Answers at once if it can, otherwise when the picture has arrived. Null if there is no platform or no picture.
void Request(uint64_t steamId, std::function<void(const std::shared_ptr<Texture>&)> onLoaded);
}
