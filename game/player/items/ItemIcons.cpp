#include "game/player/items/ItemIcons.h"

#include "engine/base/OrderedMap.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkTemplates.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/ShopItemData.h"

namespace {
struct ShopIcons {
    OrderedMap<uint32_t, std::shared_ptr<Sprite>> byTemplate;
    OrderedMap<std::string, std::shared_ptr<Sprite>> byNameKey; // for items made from other templates

    ShopIcons() {
        for (const auto& good : Assets::LoadAll<ShopItemData>("Shop Items")) {
            if (!good->icon || !good->spawnPrefab) continue;
            byTemplate[NetworkTemplates::IdOf(*good->spawnPrefab)] = good->icon;
            const auto* item = good->spawnPrefab->Get<HeldItem>();
            if (item && !item->itemNameKey.empty() && !byNameKey.Find(item->itemNameKey))
                byNameKey[item->itemNameKey] = good->icon;
        }
    }
};
}

std::shared_ptr<Sprite> ItemIcons::For(const HeldItem* item) {
    if (!item) return nullptr;
    if (auto icon = item->GetIcon()) return icon;
    static PeerLocal<std::optional<ShopIcons>> icons;
    if (!*icons) icons->emplace();
    auto* icon = (*icons)->byTemplate.Find(item->Identity().AssetId());
    if (!icon) icon = (*icons)->byNameKey.Find(item->itemNameKey);
    return icon ? *icon : nullptr;
}
