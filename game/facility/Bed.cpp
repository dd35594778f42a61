#include "game/facility/Bed.h"

#include "engine/base/Log.h"
#include "engine/base/OrderedMap.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/daycycle/BreakManager.h"
#include "game/facility/PlayerDeviceSync.h"
#include "game/facility/QuartersRoom.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/PlayerItemHolder.h"

COMPONENT_CLASS(Bed) { PRIVATE_FIELDS(sleepPoint, playerIndex); }

static PeerLocal<OrderedMap<int, Ref<Bed>>> s_byPlayerIndex;

Bed* Bed::GetForPlayer(int playerIndex) {
    const Ref<Bed>* bed = s_byPlayerIndex->Find(playerIndex);
    return bed ? bed->Get() : nullptr;
}

void Bed::Awake() {
    Interactable::Awake();
    if (auto* room = gameObject.GetInParents<QuartersRoom>(true))
        _playerIndex = room->PlayerIndex();
    else
        LogWarning("[Bed] '{}' is not parented to a QuartersRoom.", gameObject.name);
    if (_playerIndex >= 0) (*s_byPlayerIndex)[_playerIndex] = this;
}

void Bed::OnDestroy() {
    if (GetForPlayer(_playerIndex) == this) s_byPlayerIndex->Erase(_playerIndex);
}

const Transform* Bed::SleepPoint() const { return _sleepPoint ? &_sleepPoint->transform : nullptr; }

bool Bed::IsOf(const Player* player) const {
    return _playerIndex >= 0 && player && player->playerController &&
           player->playerController->index == _playerIndex;
}

bool Bed::CanInteract(PlayerItemHolder& holder) {
    const auto* player = holder.gameObject.GetInParents<Player>();
    return IsOf(player) && BreakManager::IsSleepPhase() && !player->IsSleepingInBed();
}

Tips::Tip Bed::WhyNot(const PlayerItemHolder& holder) const {
    if (!IsOf(holder.gameObject.GetInParents<Player>())) return {"Tip_BedOfOther"};
    if (BreakManager::IsSleepPhase()) return {};
    return {BreakManager::HasEndBegun() ? "Tip_BedDuringHunt" : "Tip_BedTooEarly"};
}

void Bed::Interact(PlayerItemHolder& holder) {
    if (auto* sync = holder.gameObject.GetInParents<PlayerDeviceSync>()) sync->RequestSleepInBed();
}
