#include "game/player/items/SatchelItem.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/audio/SoundFXNetworker.h"
#include "game/notices/Tips.h"
#include "game/player/Player.h"
#include "game/player/items/HotbarSlots.h"
#include "game/player/items/NetworkItemSync.h"

COMPONENT_CLASS(SatchelItem) { PRIVATE_FIELDS(wearSound); }

void SatchelItem::Awake() {
    HeldItem::Awake();
    if (!_wearSound) LogError("[SatchelItem] '{}' has no wear sound assigned", gameObject.name);
}

void SatchelItem::OnPickUp() {
    HeldItem::OnPickUp();
    const Player* local = Player::Local();
    if (local && holder == local->GetItemHolder() && holder->UnlockedSlots() >= HotbarSlots::Most)
        Tips::Explain("Tip_SatchelMaxSlots");
}

void SatchelItem::ServerWear(NetworkItemSync& wearer) {
    SERVER_ONLY();
    if (!IsFree() || IsBroken() || !wearer.ServerAddSlot()) return;
    if (auto* sounds = SoundFXNetworker::Instance())
        sounds->RequestPlayAt(_wearSound, transform.Position());
    else
        LogError("[SatchelItem] no SoundFXNetworker to play the wear sound");
    Destroy(gameObject);
}
