/*
 * Shows one player's Steam picture, hiding the raw image until the requested texture arrives.
 */
#include "game/menus/SteamAvatar.h"

#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiImage.h"
#include "game/services/SteamAvatarLoader.h"

COMPONENT_CLASS(SteamAvatar) { type.Requires<RawImage>(); }

void SteamAvatar::Show(uint64_t steamId) {
    // Asking again for the same id does nothing; the empty optional lets the first call through
    // for whatever id.
    if (std::exchange(_shownFor, steamId) == steamId) return;
    gameObject.Get<RawImage>()->SetEnabled(false);
    SteamAvatarLoader::Request(steamId, [self = Ref(this), steamId](const std::shared_ptr<Texture>& picture) {
        if (!self || !picture || self->_shownFor != steamId) return; // the row is gone, or another's
        RawImage& image = *self->gameObject.Get<RawImage>();
        image.texture = picture;
        image.SetEnabled(true);
    });
}
