#include "game/player/items/HotbarUI.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/player/Player.h"
#include "game/player/items/HotbarSlotUI.h"
#include "game/player/items/HotbarSlots.h"
#include "game/player/items/PlayerItemHolder.h"

COMPONENT_CLASS(HotbarUI) { PRIVATE_FIELDS(slots); }

void HotbarUI::Awake() {
    if (_slots.empty()) LogError("[HotbarUI] '{}' has no slots assigned", gameObject.name);
}

void HotbarUI::LateUpdate() {
    const Player* player = Player::Local();
    const PlayerItemHolder* holder = player ? player->GetItemHolder() : nullptr;
    int count = Player::IsAtScreen() ? 0 : holder ? holder->UnlockedSlots() : HotbarSlots::Default;
    if (count == _shown) return;
    _shown = count;
    for (const Ref<HotbarSlotUI>& slot : _slots)
        if (slot) slot->gameObject.SetActive(slot->Slot() < count);
}
