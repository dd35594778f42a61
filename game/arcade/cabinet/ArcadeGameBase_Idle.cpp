// Who plays next, and who pays for it.
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "game/arcade/cabinet/ArcadeGameBase.h"
#include "game/arcade/cabinet/ArcadeJoystickStation.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/economy/FinanceManager.h"
#include "game/facility/BadgeReader.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"

#include <algorithm>

using LocalizedSyncedString::Pack;

// The badge's owner pays, whoever is standing there.
static const PlayerController* PayerAt(const ArcadeJoystickStation* station) {
    const BadgeReader* reader = station ? station->Reader() : nullptr;
    const Player* player = reader && reader->HasBadgeAuthoritative() ? reader->SignedInPlayer() : nullptr;
    return player ? player->playerController.Get() : nullptr;
}

bool ArcadeGameBase::HasGuest() const {
    auto isThere = [](const Side& side) { return side.IsOccupied() || PayerAt(side.station.Get()); };
    return isThere(_left) || isThere(_right);
}

void ArcadeGameBase::UpdateIdle(float dt) {
    int occupied = int(_left.IsOccupied()) + int(_right.IsOccupied());

    // A lone player at a game for two presses twice.
    const Side& alone = _left.IsOccupied() ? _left : _right;
    bool confirmsSingle = occupied == 1 && !IsSinglePlayer() && alone.ready && CanAfford(alone) &&
                          (_left.pressed || _right.pressed);
    for (Side* side : {&_left, &_right}) {
        bool wants = side->ready || side->pressed;
        side->ready = wants && side->IsOccupied() && CanAfford(*side);
    }
    TellIdle(occupied);
    if (WantsGame(occupied, confirmsSingle)) return BeginGame();

    _emptyTime = HasGuest() ? 0 : _emptyTime + dt;
    if (attractStartDelay > 0 && _emptyTime >= attractStartDelay && HasSpectators()) BeginAttractGame();
}

// Whatever moves on a screen has to be sent to all peers.
bool ArcadeGameBase::HasSpectators() const {
    std::vector<Player*> crew = GameManager::GetAllPlayerCharacters();
    return std::ranges::any_of(crew, [this](const Player* player) {
        return Distance(player->WorldPosition(), transform.Position()) < attractRange;
    });
}

bool ArcadeGameBase::WantsGame(int occupied, bool confirmsSingle) const {
    if (IsSinglePlayer()) return _left.ready || _right.ready;
    return confirmsSingle || (occupied == 2 && _left.ready && _right.ready);
}

void ArcadeGameBase::TellIdle(int occupied) {
    bool isReady = _left.ready || _right.ready;
    _idleStatus = !HasGuest()        ? Pack("Arcade_Idle_InsertCard", {Cost()})
                  : IsSinglePlayer() ? Pack("Arcade_Idle_PressButton")
                  : occupied == 2    ? Pack("Arcade_Idle_TwoPlayers")
                  : isReady          ? Pack("Arcade_Idle_ConfirmSingle")
                                     : Pack("Arcade_Idle_OnePlayer");
    auto status = [&](const Side& side) {
        return !side.IsOccupied() ? std::string()
               : !CanAfford(side) ? Pack("Arcade_Status_InsufficientFunds")
               : side.ready       ? Pack("Arcade_Status_Ready")
                                  : Pack("Arcade_Status_PressButton");
    };
    _leftStatus = status(_left), _rightStatus = status(_right);
}

// Money

LocalizedSyncedString::Argument ArcadeGameBase::Cost() const {
    return playCost > 0 ? LocalizedSyncedString::MoneyArg(playCost)
                        : LocalizedSyncedString::KeyArg("Arcade_Cost_Free");
}

bool ArcadeGameBase::CanAfford(const Side& side) const {
    const PlayerController* payer = PayerAt(side.station.Get());
    if (playCost < 1 || !payer || !FinanceManager::Instance()) return true;
    const PlayerAccount* account = FinanceManager::GetAccount(payer->steamId);
    return account && account->balance >= playCost;
}

// A badge left in the other reader neither pays nor wins.
void ArcadeGameBase::ResolveCredentials(Side& side) const {
    const PlayerController* payer = side.human ? PayerAt(side.station.Get()) : nullptr;
    side.steamId = payer ? payer->steamId.Get() : 0;
    side.steamName = payer ? payer->SyncedName() : "";
}

// The start

void ArcadeGameBase::BeginGame() {
    _attractActive = false;
    for (Side* side : {&_left, &_right}) side->human = side->IsOccupied();
    if (IsSinglePlayer() && _left.ready)
        _right.human = false; // whoever pressed plays
    else if (IsSinglePlayer())
        _left.human = false;
    RollAiSkills();
    for (Side* side : {&_left, &_right}) {
        side->ready = false;
        ResolveCredentials(*side);
        if (side->steamId == 0) continue;
        if (playCost > 0 && FinanceManager::Instance())
            FinanceManager::Debit(side->steamId, playCost, "",
                                  Pack("Reason_Arcade_Play", {LocalizedSyncedString::KeyArg(gameNameKey)}));
        ShiftSummaryManager::ServerReportWork(side->steamId, WorkCategory::ArcadePlay, 1);
    }
    _idleStatus = "", _leftStatus = "", _rightStatus = "";
    _timer = countdownDuration;
    _message = std::to_string(int(std::ceil(countdownDuration)));
    _state = State::Countdown;
}

void ArcadeGameBase::BeginAttractGame() {
    _attractActive = true;
    _emptyTime = 0;
    for (Side* side : {&_left, &_right}) {
        side->human = side->ready = false;
        side->steamId = 0;
        side->steamName.clear();
    }
    RollAiSkills();
    _idleStatus = "", _leftStatus = "", _rightStatus = "", _message = "";
    OnGameStart();
    _state = State::Playing;
}

// When the machine plays itself, one side is weaker, or nobody would ever win.
void ArcadeGameBase::RollAiSkills() {
    constexpr float Weaker = 0.6f;
    Random& random = Dice();
    for (Side* side : {&_left, &_right}) side->aiSkill = random.Float(aiSkillMin, aiSkillMax);
    if (!_attractActive) return;
    if (random.Value() < 0.5f)
        _right.aiSkill = _left.aiSkill * Weaker;
    else
        _left.aiSkill = _right.aiSkill * Weaker;
}
