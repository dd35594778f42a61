#include "game/player/items/HintWaypoint.h"

#include "engine/base/Log.h"
#include "engine/objects/Time.h"
#include "game/notices/HudWaypoints.h"
#include "game/notices/Tips.h"
#include "game/notices/TipsHistory.h"
#include "game/player/Player.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/PlayerItemHolder.h"

COMPONENT_CLASS(HintWaypoint) { FIELDS(checkInterval); }

void HintWaypoint::Awake() { TipsHistory::AddHint(_seenKey); }

void HintWaypoint::Update() {
    _timer -= Time::Delta();
    if (_timer > 0) return;
    _timer = checkInterval;
    const Player* player = Player::Local();
    const PlayerItemHolder* hands = player ? player->GetItemHolder() : nullptr;
    bool isCarried = _item && _item->holder == hands && BelongsThere(*_item);
    if (_mark.empty())
        Begin(hands ? hands->CurrentItem() : nullptr);
    else if (!HudWaypoints::IsShowing(_mark))
        SetEnabled(false); // the player got there
    else if (!isCarried || _mark != TargetId())
        HudWaypoints::Clear(std::exchange(_mark, ""));
}

void HintWaypoint::End() {
    Tips::MarkSeenQuietly(_seenKey);
    HudWaypoints::Clear(std::exchange(_mark, ""));
    SetEnabled(false);
}

void HintWaypoint::Begin(HeldItem* inHand) {
    if (!Tips::RecordReady() || (!_hasLed && Tips::HasSeen(_seenKey))) return;
    if (!inHand || !BelongsThere(*inHand)) return;
    WaypointTarget* target = WaypointTarget::Find(TargetId());
    if (!target) {
        SetEnabled(false);
        return LogError("[{}] No WaypointTarget with id '{}' in the scene", GetClass().name, TargetId());
    }
    _item = inHand;
    _mark = target->Key();
    HudWaypoints::Show(*target);
    if (std::exchange(_hasLed, true)) return;
    Tips::MarkSeenQuietly(_seenKey);
    if (!_tip.empty()) Tips::Show(_tip);
}
