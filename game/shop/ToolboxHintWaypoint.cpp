#include "game/shop/ToolboxHintWaypoint.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/notices/HudWaypoints.h"
#include "game/notices/Tips.h"
#include "game/player/Player.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/scaffold/Toolbox.h"
#include "game/shop/ShopStateManager.h"

COMPONENT_CLASS(ToolboxHintWaypoint) { FIELDS(refillTargetId, checkInterval); }

static constexpr const char* SeenKey = "Hint_ToolboxRefill";

void ToolboxHintWaypoint::Update() {
    _timer -= Time::Delta();
    if (_timer > 0) return;
    _timer = checkInterval;
    if (!Tips::RecordReady() || Tips::HasSeen(SeenKey)) return;
    const Player* player = Player::Local();
    const PlayerItemHolder* hands = player ? player->GetItemHolder() : nullptr;
    const auto* box = hands ? dynamic_cast<const Toolbox*>(hands->CurrentItem()) : nullptr;
    const ShopStateManager* shop = ShopStateManager::Instance();
    if (!box || !box->IsEmpty() || !shop || !shop->ToolboxBought()) return; // the machine serves customers

    SetEnabled(false);
    WaypointTarget* target = WaypointTarget::Find(refillTargetId);
    if (!target)
        return LogError("[ToolboxHintWaypoint] No WaypointTarget with id '{}' in the scene", refillTargetId);
    Tips::MarkSeenQuietly(SeenKey);
    HudWaypoints::Show(*target);
    Tips::Show("Tip_ToolboxEmpty");
}
