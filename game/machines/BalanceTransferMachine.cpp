#include "game/machines/BalanceTransferMachine.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "game/day/GamePause.h"
#include "game/economy/FinanceManager.h"
#include "game/facility/BadgeReader.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/save/SaveManager.h"
#include "game/services/Achievements.h"
#include "game/words/LocalizationManager.h"
#include "game/words/Money.h"

COMPONENT_CLASS(BalanceTransferMachine) {
    PRIVATE_FIELDS(senderReader, receiverReader, displayOn, displayOff, senderNameText, receiverNameText,
                   amountSentText, senderBalanceText, receiverBalanceText, sentFill, armDelay,
                   transferSeconds, teamPlayerDollars, transferLoop, loopPitch);
}

static uint64_t IdOf(const PlayerController* player) { return player ? player->steamId.Get() : 0; }

void BalanceTransferMachine::Awake() {
    if (_senderReader && _receiverReader) return;
    LogError("[BalanceTransferMachine] '{}' missing sender or receiver BadgeReader", gameObject.name);
    SetEnabled(false);
}

PlayerController* BalanceTransferMachine::At(const Ref<BadgeReader>& reader) {
    Player* player = reader->SignedInPlayer();
    return player ? player->playerController.Get() : nullptr;
}

float BalanceTransferMachine::Progress() const {
    float share = float((GameTime::Now() - _startTime) / double(_transferSeconds));
    return share > 0 ? Min(share, 1) : 0; // a host could send a time that isn't a number
}

int BalanceTransferMachine::SentNow() const {
    constexpr int Most = INT32_MAX / 100;
    double done = double(Progress());
    return int(done * done * double(Clamp(_baseDollars.Get(), 0, Most)));
}

void BalanceTransferMachine::Update() {
    PlayerController *sender = At(_senderReader), *receiver = At(_receiverReader);
    if (IsServer()) ServerStep(sender, receiver);
    Show(sender, receiver);
    Hear();
}

// On the server

void BalanceTransferMachine::ServerStep(PlayerController* sender, PlayerController* receiver) {
    ServerTip(_sender, sender);
    ServerTip(_receiver, receiver);
    uint64_t from = IdOf(sender), to = IdOf(receiver);
    bool isPair = from != 0 && to != 0 && from != to;
    if (!isPair || from != _sender.steamId || to != _receiver.steamId) ServerEndSession();
    if (!isPair || _session.IsRunning() || SaveManager::LoadInProgress()) return;
    _sender.steamId = from, _sender.name = sender->steamName;
    _receiver.steamId = to, _receiver.name = receiver->steamName;
    _session = StartRoutine(ServerMoveMoney(sender));
}

void BalanceTransferMachine::ServerTip(Party& party, PlayerController* player) {
    uint64_t id = IdOf(player);
    if (id != 0 && id != party.tipped) player->ServerShowTip("Tip_BalanceTransfer");
    party.tipped = id;
}

// Runs until a badge is removed, which also cancels money that is still being moved.
Routine BalanceTransferMachine::ServerMoveMoney(Ref<PlayerController> sender) {
    Meanwhile base{_baseDollars, 0}, sent{_finalDollars, 0};
    Meanwhile state{_state, State::Arming};
    co_await Seconds{_armDelay};
    if (sender && sender->balanceKnown) _baseDollars = std::max(sender->balanceCents / 100, 0);
    if (_baseDollars > 0) {
        _startTime = GameTime::Now();
        _state = State::Transferring;
        co_await Seconds{_transferSeconds};
        ServerCommit(_baseDollars);
    }
    _state = State::Complete;
    co_await Until{[] { return false; }};
}

void BalanceTransferMachine::ServerEndSession() {
    if (_state == State::Transferring) ServerCommit(SentNow());
    _session.Stop();
}

// Money spent in the meantime can't be moved any more, so only what was actually moved counts.
void BalanceTransferMachine::ServerCommit(int dollars) {
    int moved =
        FinanceManager::ServerTransfer(_sender.steamId, _receiver.steamId,
                                       Money::Limit(int64_t(dollars) * 100), _sender.name, _receiver.name);
    _finalDollars = moved / 100;
    if (_finalDollars >= _teamPlayerDollars) Achievements::ServerGrant(_sender.steamId, "TEAM_PLAYER");
}

// On every peer

void BalanceTransferMachine::Show(PlayerController* sender, PlayerController* receiver) {
    bool on = _senderReader->HasBadge() || _receiverReader->HasBadge();
    if (_displayOn && _displayOn->IsActiveSelf() != on) _displayOn->SetActive(on);
    if (_displayOff && _displayOff->IsActiveSelf() == on) _displayOff->SetActive(!on);
    if (!on) return;
    bool isMoving = _state == State::Transferring;
    int live = isMoving ? SentNow() : _state == State::Complete ? _finalDollars.Get() : 0;
    ShowParty(_senderNameText, _senderBalanceText, sender, "Transfer_WaitingSender", isMoving ? -live : 0);
    ShowParty(_receiverNameText, _receiverBalanceText, receiver, "Transfer_WaitingReceiver",
              isMoving ? live : 0);
    if (_amountSentText) _amountSentText->text = Money::Rounded(Money::Limit(int64_t(live) * 100));
    if (_sentFill) _sentFill->fillAmount = _baseDollars > 0 ? Clamp01(float(live) / float(_baseDollars)) : 0;
}

void BalanceTransferMachine::ShowParty(const Ref<UiText>& name, const Ref<UiText>& balance,
                                       PlayerController* player, const char* waitingKey, int moved) {
    if (name)
        name->text = player ? LocalizationManager::Get("Transfer_Employee", {player->DisplayName()})
                            : LocalizationManager::Get(waitingKey);
    if (!balance) return;
    bool isKnown = player && player->balanceKnown;
    int dollars = isKnown ? player->balanceCents / 100 + moved : 0;
    balance->text = isKnown ? Money::Rounded(Money::Limit(int64_t(dollars) * 100)) : "";
}

void BalanceTransferMachine::Hear() {
    if (_state != State::Transferring) return std::exchange(_loop, {}).Stop(0.2f);
    if (!_loop.IsPlaying()) _loop = SoundFX::PlayLoopAttached(_transferLoop, transform);
    _loop.SetPitch(Lerp(_loopPitch.x, _loopPitch.y, Progress()));
}

void BalanceTransferMachine::OnDisable() { std::exchange(_loop, {}).Stop(0.2f); }
