/*
 * Asks the loader for 1000 different players on a stub platform that has a picture for each, and
 * counts through weak pointers how many textures are still alive.
 */
#include "game/services/SteamAvatarLoader.h"

#include "engine/objects/Peer.h"
#include "engine/render/Texture.h"
#include "engine/services/PlayersPlatform.h"
#include "game/services/SteamManager.h"

#include <doctest/doctest.h>

TEST_CASE("a host that keeps naming new players doesn't fill the memory with their pictures") {
    struct : PlayersPlatform {
        // A number above zero makes each request answer within the call, so no event is needed.
        int AvatarOf(uint64_t) override { return 1; }
        std::optional<PlatformImage> Image(int) const override {
            return PlatformImage{8, 8, std::vector<uint8_t>(8 * 8 * 4)};
        }
    } platform;
    Peer peer{{}};
    Peer::Scope scope(peer);
    SteamManager::SetPlatform(&platform);
    std::vector<std::weak_ptr<Texture>> pictures;
    for (uint64_t id = 1; id <= 1000; ++id)
        SteamAvatarLoader::Request(id, [&](const auto& picture) { pictures.push_back(picture); });
    CHECK(pictures.size() == 1000);
    CHECK(!pictures.back().expired());
    // The cache empties itself before the pictures of ids 101, 201 and so on, which leaves 901 to
    // 1000 alive.
    CHECK(std::ranges::count_if(pictures, [](const auto& each) { return !each.expired(); }) <= 100);
    SteamManager::SetPlatform(nullptr);
}
