/*
 * Hands out players' pictures from a cache of each peer. A request is answered at once if the
 * cache or the platform has the picture; otherwise its callback waits under the player's id until
 * the platform's avatarLoaded event names an image. Build turns that image into a texture and
 * caches it, and OnAvatarLoaded passes it on.
 */
#include "game/services/SteamAvatarLoader.h"

#include "engine/objects/Peer.h"
#include "engine/render/Texture.h"
#include "engine/services/PlayersPlatform.h"
#include "game/services/SteamManager.h"

#include <algorithm>
#include <map>

namespace {
using Picture = std::shared_ptr<Texture>;

struct Avatars {
    std::map<uint64_t, Picture> known;
    // Requests for the same id share an entry, so one arrival answers them together, in the order
    // they asked.
    std::map<uint64_t, std::vector<std::function<void(const Picture&)>>> waiting;
    bool listens = false;
};
PeerLocal<Avatars> s_avatars;

Picture Build(uint64_t steamId, int number) {
    std::optional<PlatformImage> source = number > 0 ? SteamManager::Platform()->Image(number) : std::nullopt;
    // The size must match exactly, 256 bytes for 8 by 8, or the row copies below could read past
    // the end.
    if (!source || source->width <= 0 || source->height <= 0 ||
        source->rgba.size() != size_t(source->width) * size_t(source->height) * 4)
        return nullptr;
    // Rows are copied in reverse: with a height of 8, row 0 here comes from row 7 of the source.
    Image image(source->width, source->height);
    size_t row = size_t(image.width) * 4;
    for (int y = 0; y < image.height; ++y)
        std::copy_n(&source->rgba[size_t(image.height - 1 - y) * row], row, image.At(0, y));
    // A modified host can name any number of players. Whoever is showing a picture keeps it.
    constexpr size_t MostKnown = 100;
    if (s_avatars->known.size() >= MostKnown) s_avatars->known.clear();
    return s_avatars->known[steamId] = std::make_shared<Texture>(std::move(image));
}

void OnAvatarLoaded(uint64_t steamId, int number) {
    // The entry leaves the map before the callbacks run, so they may call Request again without
    // disturbing this loop.
    auto waiting = s_avatars->waiting.extract(steamId);
    if (waiting.empty()) return;
    Picture picture = Build(steamId, number);
    for (auto& answer : waiting.mapped()) answer(picture);
}
}

void SteamAvatarLoader::Request(uint64_t steamId, std::function<void(const Picture&)> onLoaded) {
    PlayersPlatform* platform = SteamManager::Platform();
    if (!platform || int64_t(steamId) <= 0) return onLoaded(nullptr); // other kinds have the top bit set
    auto known = s_avatars->known.find(steamId);
    if (known != s_avatars->known.end()) return onLoaded(known->second);
    int number = platform->AvatarOf(steamId);
    // Only a negative number means waiting. Zero goes through Build, which answers null and caches
    // nothing.
    if (number >= 0) return onLoaded(Build(steamId, number));
    if (!std::exchange(s_avatars->listens, true))
        platform->avatarLoaded.AddStatic(&*s_avatars, &OnAvatarLoaded);
    s_avatars->waiting[steamId].push_back(std::move(onLoaded));
    platform->FetchUser(steamId, false);
}
