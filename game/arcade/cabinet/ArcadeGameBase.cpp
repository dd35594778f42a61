// From the countdown to the result.
#include "game/arcade/cabinet/ArcadeGameBase.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/arcade/cabinet/ArcadeCabinet.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/economy/FinanceManager.h"
#include "game/facility/BadgeReader.h"
#include "game/services/Achievements.h"

COMPONENT_CLASS(ArcadeGameBase) {
    FIELDS(countdownDuration, resetDelay, gameNameKey, playCost, winReward, tieReward, attractStartDelay,
           attractRange, attractAudio, aiSkillMin, aiSkillMax, highScoreRows, highScoreNameLength, playMusic);
}

// A side

bool ArcadeGameBase::Side::IsOccupied() const { return station && station->IsOccupied(); }
bool ArcadeGameBase::Side::IsOwn() const { return station && station->IsLocalOccupant(); }

ArcadeGameBase::Side* ArcadeGameBase::LocalSide() {
    for (Side* side : {&_left, &_right})
        if (side->human && side->IsOwn()) return side;
    return nullptr;
}

bool ArcadeGameBase::IsPlayedBy(const Connection& sender, bool isLeft) {
    const Side& side = SideOf(isLeft);
    return _state == State::Playing && side.human && side.station->IsOccupiedBy(sender);
}

// The frame

void ArcadeGameBase::Awake() {
    _cabinet = gameObject.Get<ArcadeCabinet>();
    if (!_cabinet) {
        LogError("[{}] '{}' has no ArcadeCabinet: nobody can play there.", GetClass().name, gameObject.name);
        _cabinet = &gameObject.Add<ArcadeCabinet>();
    }
    for (auto [is, what] : {std::pair(bool(_cabinet->gameNameText), "Game Name Text"),
                            {bool(_cabinet->highScorePanel), "High Score Panel"},
                            {bool(_cabinet->highScoreText), "High Score Text"}})
        if (!is) LogError("[{}] '{}' has no {}.", GetClass().name, gameObject.name, what);
    _left.station = _cabinet->leftStation, _right.station = _cabinet->rightStation;
}

void ArcadeGameBase::Update() {
    float dt = Time::Delta();
    if (IsServer()) {
        for (Side* side : {&_left, &_right})
            side->pressed = side->IsOccupied() && side->station->TakeButtonPress();
        switch (_state) {
        case State::Idle: UpdateIdle(dt); break;
        case State::Countdown: UpdateCountdown(dt); break;
        case State::Playing: UpdatePlaying(dt); break;
        case State::GameOver: UpdateGameOver(dt); break;
        }
    }
    GameUpdate(dt);
    ShowPanels();
    ApplyVisuals();
}

void ArcadeGameBase::UpdateCountdown(float dt) {
    for (const Side* side : {&_left, &_right})
        if (side->human && !side->station->Reader()->HasBadgeAuthoritative()) {
            _message = "";
            _state = State::Idle;
            return;
        }
    _timer -= dt;
    if (int number = int(std::ceil(Max(_timer, 0))); number >= 1) _message = std::to_string(number);
    if (_timer > 0) return;
    std::string_view message = GetCountdownEndMessage();
    _message = message.empty() ? "" : LocalizedSyncedString::Pack(message);
    _messageTimer = 0.5f;
    OnGameStart();
    _state = State::Playing;
}

void ArcadeGameBase::UpdatePlaying(float dt) {
    if (_attractActive && HasGuest()) return BackToIdle();
    if (_messageTimer > 0 && (_messageTimer -= dt) <= 0) _message = "";
    // Some games never end once everyone has walked off and left their badges in.
    constexpr float Abandoned = 60;
    _emptyTime = _attractActive || _left.IsOccupied() || _right.IsOccupied() ? 0 : _emptyTime + dt;
    if (_emptyTime >= Abandoned) {
        RecordHighScores(Winner::Tie);
        OnGameOver();
        return BackToIdle();
    }
    if (!CheckBadges()) OnGameUpdate(dt);
}

// A player still hammering the button hasn't seen that the game is over, and doesn't mean to pay for another.
void ArcadeGameBase::UpdateGameOver(float dt) {
    constexpr float Pause = 1;
    if (_left.pressed || _right.pressed) _timer = Max(_timer, Pause);
    if ((_attractActive && HasGuest()) || (_timer -= dt) <= 0) BackToIdle();
}

void ArcadeGameBase::BackToIdle() {
    OnGameReset();
    _attractActive = false;
    _message = "";
    _state = State::Idle;
}

// A loaded world pays nobody for a game from before the load.
void ArcadeGameBase::OnServerReload() {
    if (_state == State::Playing) OnGameOver();
    BackToIdle();
}

// Pulling the badge puts its owner out of the game, and the machine takes over.
bool ArcadeGameBase::CheckBadges() {
    bool isAnyoneGone = false;
    for (Side* side : {&_left, &_right}) {
        if (!side->human || side->station->Reader()->HasBadgeAuthoritative()) continue;
        side->human = false;
        side->steamId = 0;
        side->steamName.clear();
        isAnyoneGone = true;
    }
    if (!isAnyoneGone || _left.human || _right.human) return false;
    OnGameOver();
    BackToIdle();
    return true;
}

// The end

void ArcadeGameBase::EndGame(Winner winner, std::string_view messageKey,
                             std::initializer_list<LocalizedSyncedString::Argument> arguments) {
    _message = LocalizedSyncedString::Pack(messageKey, arguments);
    _messageTimer = 0;
    _result = IsMuted() ? 0 : uint8_t(int(winner) + 1);
    if (!_attractActive) {
        PayOut(winner);
        CreditChampion(winner);
        RecordHighScores(winner);
    }
    OnGameOver();
    _timer = resetDelay;
    _state = State::GameOver;
}

void ArcadeGameBase::PayOut(Winner winner) {
    if (!FinanceManager::Instance()) return;
    auto pay = [&](const Side& side, int cents, const char* reason) {
        if (side.steamId != 0 && cents > 0)
            FinanceManager::Credit(
                side.steamId, cents, "",
                LocalizedSyncedString::Pack(reason, {LocalizedSyncedString::KeyArg(gameNameKey)}));
    };
    if (winner == Winner::Tie) {
        pay(_left, tieReward, "Reason_Arcade_Tie");
        pay(_right, tieReward, "Reason_Arcade_Tie");
    } else {
        pay(winner == Winner::Left ? _left : _right, winReward, "Reason_Arcade_Win");
    }
}

// For whoever has beaten another player in each of the games.
void ArcadeGameBase::CreditChampion(Winner winner) {
    bool isDuel = _left.human && _right.human && _left.steamId != 0 && _right.steamId != 0 &&
                  _left.steamId != _right.steamId;
    if (winner == Winner::Tie || ChampionBit() < 0 || !isDuel) return;
    Achievements::ServerSetStatBits((winner == Winner::Left ? _left : _right).steamId, "CHAMPION_MASK",
                                    "CHAMPION_GAMES", 1 << (ChampionBit() & 31));
}

void ArcadeGameBase::ServerReportArcadeScore(WorkOrderVerb verb, int score) const {
    if (!_attractActive) DailyTaskManager::ServerReport(verb, score);
}

void ArcadeGameBase::ServerGrantPlayers(std::string_view achievement) const {
    for (const Side* side : {&_left, &_right})
        if (!_attractActive && side->human) Achievements::ServerGrant(side->steamId, achievement);
}
