#include "game/player/items/HintWaypoint.h"

#include "engine/base/Log.h"
#include "engine/objects/Time.h"
#include "game/notices/HudWaypoints.h"
#include "game/notices/Tips.h"
#include "game/notices/TipsHistory.h"
#include "game/player/Player.h"
#include "game/player/items/PlayerItemHolder.h"

COMPONENT_CLASS(HintWaypoint) { FIELDS(checkInterval); }

void HintWaypoint::Awake() { TipsHistory::AddHint(_seenKey); }

void HintWaypoint::Update() {
    _timer -= Time::Delta();
    if (_timer > 0) return;
    _timer = checkInterval;
    if (!Tips::RecordReady() || Tips::HasSeen(_seenKey)) return;
    const Player* player = Player::Local();
    const PlayerItemHolder* hands = player ? player->GetItemHolder() : nullptr;
    const HeldItem* item = hands ? hands->CurrentItem() : nullptr;
    if (!item || !BelongsThere(*item)) return;

    SetEnabled(false);
    WaypointTarget* target = WaypointTarget::Find(TargetId());
    if (!target)
        return LogError("[{}] No WaypointTarget with id '{}' in the scene", GetClass().name, TargetId());
    Tips::MarkSeenQuietly(_seenKey);
    HudWaypoints::Show(*target);
    if (!_tip.empty()) Tips::Show(_tip);
}
