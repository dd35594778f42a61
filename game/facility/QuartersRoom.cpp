/*
 * Keeps a list of the rooms on this peer, which Awake fills and OnDestroy empties, and answers the
 * static questions by searching it: which room belongs to an index, whether a door stands open,
 * whether a point lies in a room. Apart from that, Update keeps each room's name plate in step
 * with the player who holds its index.
 */
#include "game/facility/QuartersRoom.h"

#include "engine/data/Unicode.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/Collider.h"
#include "engine/ui/canvas/UiText.h"
#include "game/facility/QuartersDoor.h"
#include "game/player/GameManager.h"
#include "game/player/PlayerController.h"
#include "game/words/LocalizationManager.h"

#include <algorithm>

COMPONENT_CLASS(QuartersRoom) {
    PRIVATE_FIELDS(playerIndex, spawnPoint, roomBounds, door, nameLabel, emptyLabelKey);
}

static PeerLocal<std::vector<QuartersRoom*>> s_all;

// Returns a copy of the list, so a caller's loop isn't disturbed when rooms come or go, but the
// pointers don't keep their rooms alive.
std::vector<QuartersRoom*> QuartersRoom::All() { return *s_all; }

QuartersRoom* QuartersRoom::Get(int playerIndex) {
    auto found = std::find_if(s_all->begin(), s_all->end(),
                              [&](const auto* room) { return room->_playerIndex == playerIndex; });
    return found == s_all->end() ? nullptr : *found;
}

bool QuartersRoom::AnyDoorOpen() {
    return std::any_of(s_all->begin(), s_all->end(),
                       [](const auto* room) { return room->_door && room->_door->IsOpen(); });
}

bool QuartersRoom::IsInAnyQuarters(Vector3 position) {
    return std::any_of(s_all->begin(), s_all->end(),
                       [&](const auto* room) { return room->ContainsPosition(position); });
}

// Three things must hold at once: the door is shut, the point is within the bounds, and no player
// controller has the room's index. A room without a door doesn't count as shut, so nothing is sent
// out of it. The result lies 1.6 along the room's negative z axis, turned with the room.
std::optional<Vector3> QuartersRoom::WayOutOfDeserted(Vector3 position) {
    constexpr float BeforeDoor = 1.6f; // from the doorway, which is the room's origin
    for (const QuartersRoom* room : *s_all) {
        bool isShut = room->_door && !room->_door->IsOpen();
        if (isShut && room->ContainsPosition(position) &&
            !GameManager::Instance()->GetPlayerControllerFromIndex(room->_playerIndex))
            return room->transform.ToWorldPoint({0, 0, -BeforeDoor});
    }
    return {};
}

void QuartersRoom::Awake() {
    s_all->push_back(this);
    if (_door) _door->SetAssignedPlayerIndex(_playerIndex);
}

void QuartersRoom::OnDestroy() { std::erase(*s_all, this); }

const Transform* QuartersRoom::SpawnPoint() const { return _spawnPoint ? &_spawnPoint->transform : nullptr; }

bool QuartersRoom::ContainsPosition(Vector3 position) const {
    return _roomBounds && _roomBounds->GetBounds().Contains(position);
}

// The name plate
void QuartersRoom::Update() {
    if (!_nameLabel || !GameManager::Instance()) return;
    PlayerController* player = GameManager::Instance()->GetPlayerControllerFromIndex(_playerIndex);
    std::string name = player ? UpperCase(player->DisplayName()) : "";
    if (name.empty()) name = LocalizationManager::Get(_emptyLabelKey);
    // The label is only written when the name differs from the last one shown, though the name is
    // worked out in every frame.
    if (name == _lastDisplayedName) return;
    _nameLabel->text = name;
    _lastDisplayedName = std::move(name);
}
