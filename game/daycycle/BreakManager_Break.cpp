#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/economy/FinanceManager.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"

bool BreakManager::BreakUnlocked() { return DailyTaskManager::IsBreakUnlocked(); }

void BreakManager::HandleBreakStartTime() {
    bool isDay = _state == State::WaitingForStart || _state == State::Work;
    if (!_breakSystemEnabled || !BreakUnlocked() || !isDay) return;
    _state = State::Break;
    ServerOnDoor().Raise(DayDoor::BreakRoom, true);
    Announce("BreakTime");
}

void BreakManager::HandleBreakEndTime() {
    if (_state != State::Break) return;
    RefreshBreakRoom();
    if (_playersInside.empty()) return StartWork();
    _state = State::WaitingForExit;
    _overstay.Stop();
    _overstay = StartRoutine(FineOverstay());
    Announce("LeaveBreak");
}

void BreakManager::RefreshBreakRoom() {
    _playersInside.clear();
    if (!_roomCollider) return;
    Bounds room = _roomCollider->GetBounds();
    for (PlayerController* controller : GameManager::GetAllPlayerControllers())
        if (controller->player && room.Contains(controller->player->WorldPosition()))
            _playersInside.push_back(controller);
}

bool BreakManager::OverstaysBreak(Vector3 position) {
    const Collider* room = Instance() ? Instance()->_roomCollider.Get() : nullptr;
    return Phase() == State::WaitingForExit && room && room->GetBounds().Contains(position);
}

bool BreakManager::IsInShutBreakRoom(Vector3 position) {
    const BreakManager* day = Instance();
    if (!day || !day->_breakSystemEnabled || !IsWorkPhase() || day->_hasEndBegun) return false;
    const Collider* room = day->_roomCollider.Get();
    constexpr Vector3 AboveFloor{0, 0.1f, 0}; // what lies there can be a hair below the room's bounds
    return day->_playersInside.empty() && room && room->GetBounds().Contains(position + AboveFloor);
}

// Players who slept in the break room, or slipped in under the door, aren't locked in until noon.
void BreakManager::LetStragglersOut() {
    bool hasStragglers = !_playersInside.empty();
    if (!_breakSystemEnabled || std::exchange(_hasStragglers, hasStragglers) == hasStragglers) return;
    hasStragglers ? ServerOnDoor().Raise(DayDoor::BreakRoom, true) : CloseBreakRoom();
}

// Once the end has begun, there is no more noon, and the chicken may have run in there.
void BreakManager::CloseBreakRoom() {
    if (_breakSystemEnabled && !_hasEndBegun) ServerOnDoor().Raise(DayDoor::BreakRoom, false);
}

Routine BreakManager::FineOverstay() {
    if (_overstayGracePeriod > 0) co_await Seconds{_overstayGracePeriod};
    while (_state == State::WaitingForExit) {
        for (const Ref<PlayerController>& player : _playersInside)
            if (player)
                FinanceManager::Debit(player->steamId, _overstayFineAmount, player->steamName,
                                      "Reason_Break_Overstay");
        co_await Seconds{_overstayFineInterval};
    }
}
