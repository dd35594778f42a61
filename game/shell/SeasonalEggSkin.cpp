/*
 * Puts a texture on the egg while a holiday season of more than one day is on, and takes it off
 * otherwise. Enabling the component subscribes to season changes and applies the current state at
 * once; each change applies it again, until disabling unsubscribes.
 */
#include "game/shell/SeasonalEggSkin.h"

#include "engine/base/Log.h"
#include "engine/render/Texture.h"

DESCRIBE_RECORD(SeasonalEggSkin::Entry, holiday, texture)
COMPONENT_CLASS(SeasonalEggSkin) { FIELDS(skin, skins); }

void SeasonalEggSkin::Awake() {
    if (!skin) LogError("[SeasonalEggSkin] 'skin' is not assigned");
    for (size_t i = 0; i < skins.size(); ++i)
        if (!skins[i].texture)
            LogError("[SeasonalEggSkin] skins[{}] ({}) has no texture", i, NameOf(skins[i].holiday));
}

void SeasonalEggSkin::OnEnable() {
    Season::Changed().Add(this, [this] { Apply(); });
    Apply();
}

// One-day holidays have their own event for this.
void SeasonalEggSkin::Apply() {
    if (!skin) return;
    bool isSeason = Season::IsKnown() && !Season::IsOneDay();
    // A season without a texture also takes the skin off, so the last season's doesn't stay.
    if (std::shared_ptr<Texture> texture = isSeason ? TextureFor(Season::Current()) : nullptr)
        skin->Wear(*this, std::move(texture));
    else
        skin->TakeOff(*this);
}

std::shared_ptr<Texture> SeasonalEggSkin::TextureFor(Holiday holiday) const {
    if (holiday == Holiday::None || skins.empty()) return nullptr;
    for (const Entry& entry : skins)
        if (entry.holiday == holiday) return entry.texture;
    LogError("[SeasonalEggSkin] no skin for {}", NameOf(holiday));
    return nullptr;
}
