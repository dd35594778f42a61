#include "game/fleet/garage/GarageTerminal.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/devtools/PlaytestReport.h"
#include "game/economy/FinanceManager.h"
#include "game/economy/LocalizedSyncedString.h"
#include "game/facility/BadgeReader.h"
#include "game/facility/Door.h"
#include "game/fleet/garage/GarageTerminalPlugins.h"
#include "game/fleet/robots/BotFleetManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/save/SaveManager.h"
#include "game/services/Achievements.h"

DESCRIBE_RECORD(GarageTerminalSaveData, terminalId, unlocked)

COMPONENT_CLASS(GarageTerminal) {
    PRIVATE_FIELDS(terminalId, doors, badgeReader, statusText, costText, lockedKey, unlockedKey,
                   insufficientFundsKey, workOrderLockedKey, botRecalledKey, nameKey, cost, priceProvider,
                   upgrade, unlockHoldDuration, fillBar, fillResetDuration, chargeLoop, chargePitch,
                   chargeSource);
    RPC(RpcBeginFill);
    RPC(RpcCancelFill);
    RPC(RpcCompleteFill);
}

static PeerLocal<Event<>> s_anyUnlockChanged;
Event<>& GarageTerminal::AnyUnlockChanged() { return *s_anyUnlockChanged; }

// What it costs

bool GarageTerminal::IsWorkOrderGated() const { return DailyTaskManager::IsGarageGated(_terminalId); }
int GarageTerminal::UnlockCost() const {
    return _priceProvider ? _priceProvider->GetUnlockCost(*this) : _cost;
}
bool GarageTerminal::HasUpgradeLeft() const { return _unlocked && _upgrade && _upgrade->UpgradeCost() >= 0; }

int GarageTerminal::CurrentPrice() const {
    if (!_unlocked) return UnlockCost();
    return HasUpgradeLeft() ? _upgrade->UpgradeCost() : 0;
}

// The badge

PlayerController* GarageTerminal::Buyer() const {
    Player* player = _badgeReader ? _badgeReader->SignedInPlayer() : nullptr;
    return player ? player->playerController.Get() : nullptr;
}

void GarageTerminal::ServerReadBadge(bool inserted) {
    if (_unlocked ? !_upgrade && !_bot : IsWorkOrderGated()) return;
    if (!inserted) {
        _insertSpent = false;
        return ServerCancelHold();
    }
    if (_insertSpent) return;
    if (_unlocked && !_upgrade)
        ServerRecallBot();
    else
        ServerBeginHold();
}

void GarageTerminal::ServerRecallBot() {
    _insertSpent = true;
    if (_bot->AtPad()) return;
    PlayerController* caller = Buyer();
    _bot->ServerRecallHome("recalled from its terminal by " +
                           (caller ? caller->steamName.Get() : "an unknown player"));
    _tempMessage = _botRecalledKey;
}

void GarageTerminal::ServerBeginHold() {
    if (_hold.IsRunning() || !Buyer() || !ServerCanUpgrade()) return;
    if (!ServerCanAfford()) return ServerRefuse(_insufficientFundsKey);
    _tempMessage = "";
    _hold = StartRoutine(Hold());
    Send<&GarageTerminal::RpcBeginFill>(_unlockHoldDuration);
}

void GarageTerminal::ServerCancelHold() {
    _tempMessage = "";
    if (!_hold.IsRunning()) return;
    _hold.Stop();
    Send<&GarageTerminal::RpcCancelFill>();
}

bool GarageTerminal::ServerCanUpgrade() {
    std::string refusalKey;
    if (!_unlocked || _upgrade->ServerCanUpgrade(refusalKey)) return true;
    ServerRefuse(refusalKey);
    return false;
}

void GarageTerminal::ServerRefuse(const std::string& key) {
    _tempMessage = key;
    if (_unlocked) _upgrade->ServerRefused(key, _badgeReader->SignedInPlayer());
}

bool GarageTerminal::ServerCanAfford() const {
    if (CurrentPrice() < 1 || !FinanceManager::Instance()) return true;
    const PlayerAccount* account = FinanceManager::GetOrCreateAccount(Buyer()->steamId, Buyer()->steamName);
    return account && account->balance >= CurrentPrice();
}

void GarageTerminal::ServerAskAgain() {
    if (_tempMessage.Get() == _insufficientFundsKey && Buyer() && ServerCanAfford()) ServerBeginHold();
}

void GarageTerminal::ServerRefusalEnded(const std::string& key) {
    SERVER_ONLY();
    if (_tempMessage.Get() != key) return;
    // Refusing the badge again would call the cart home, though its driver may only be out for a moment.
    _tempMessage = _insufficientFundsKey;
    ServerAskAgain();
}

// The purchase

Routine GarageTerminal::Hold() {
    co_await Seconds{double(_unlockHoldDuration)};
    ServerTryUnlock();
}

void GarageTerminal::ServerTryUnlock() {
    PlayerController* buyer = Buyer();
    int price = CurrentPrice();
    if (!buyer || SaveManager::LoadInProgress() || !ServerCanUpgrade() || !ServerTakeMoney(*buyer, price))
        return Send<&GarageTerminal::RpcCancelFill>();
    _insertSpent = true;
    if (_unlocked)
        ServerSellUpgrade(*buyer, price);
    else
        ServerSellUnlock(*buyer, price);
}

bool GarageTerminal::ServerTakeMoney(const PlayerController& buyer, int price) {
    using namespace LocalizedSyncedString;
    std::string reason =
        _unlocked ? _upgrade->UpgradeReasonKey() : Pack("Reason_Garage_Unlock", {KeyArg(_nameKey)});
    if (price < 1 || !FinanceManager::Instance() ||
        FinanceManager::Debit(buyer.steamId, price, buyer.steamName, reason))
        return true;
    LogInfo("[GarageTerminal] {} could not afford {}¢ unlock", buyer.steamName.Get(), price);
    PlaytestReport::PurchaseDenied("garage", price, buyer.steamId);
    ServerRefuse(_insufficientFundsKey);
    return false;
}

void GarageTerminal::ServerSellUnlock(PlayerController& buyer, int price) {
    LogInfo("[GarageTerminal] {} unlocked for {}¢", buyer.steamName.Get(), price);
    _unlocked = true;
    ApplyUnlock();
    if (_upgrade) {
        Send<&GarageTerminal::RpcCompleteFill>(!HasUpgradeLeft());
        _upgrade->ServerUnlocked();
    }
    DailyTaskManager::ServerReportSubject(WorkOrderVerb::UnlockGarage, _terminalId, 1);
    if (auto type = BotFleetManager::TryGetBotType(*this)) {
        std::string robot = TypeOf<BotType>().Names()[size_t(*type)];
        DailyTaskManager::ServerReportSubject(WorkOrderVerb::BuyRobots, robot, 1);
        Achievements::ServerGrantCrew("AUTOMATION");
        PlaytestReport::Purchased("robot", robot, 1, price, buyer.steamId);
        buyer.ServerShowTip("Tip_WorkbotAutoStart");
    } else if (_upgrade) {
        _upgrade->ServerReportPurchase(false, price, buyer.steamId);
    } else {
        PlaytestReport::Purchased("garage", _terminalId, 1, price, buyer.steamId);
    }
}

void GarageTerminal::ServerSellUpgrade(const PlayerController& buyer, int price) {
    LogInfo("[GarageTerminal] {} bought an upgrade at '{}' for {}¢", buyer.steamName.Get(), _terminalId,
            price);
    _upgrade->ServerUpgrade();
    Send<&GarageTerminal::RpcCompleteFill>(!HasUpgradeLeft());
    RefreshDisplay();
    _upgrade->ServerReportPurchase(true, price, buyer.steamId);
}

void GarageTerminal::ApplyUnlock() {
    for (const auto& door : _doors)
        if (door) door->ServerOpen();
    RefreshDisplay();
    AnyUnlockChanged().Raise();
}

void GarageTerminal::ServerForceUnlock() {
    SERVER_ONLY();
    if (_unlocked) return;
    _unlocked = true;
    ApplyUnlock();
}

// Robots

void GarageTerminal::ServerRegisterBot(IFleetBot& bot) {
    SERVER_ONLY();
    if (_bot && _bot != &bot)
        LogError("[GarageTerminal] '{}' is the purchase terminal of two robots; only the last one can be "
                 "recalled from it",
                 gameObject.name);
    _bot = &bot;
}

void GarageTerminal::ServerUnregisterBot(IFleetBot& bot) {
    SERVER_ONLY();
    if (_bot == &bot) _bot = nullptr;
}

// New and loaded worlds

void GarageTerminal::OnServerStart() {
    DailyTaskManager::ServerOnDoors().Add(this, [this] {
        if (DailyTaskManager::IsGarageUnlocked(_terminalId)) ServerForceUnlock();
    });
    FinanceManager::ServerOnTransaction().Add(
        this, [this](uint64_t, int, const std::string&) { ServerAskAgain(); });
    FinanceManager::ServerOnBalanceMoved().Add(this, [this] { ServerAskAgain(); });
    if (IsOpenAnyway()) ServerForceUnlock();
}

bool GarageTerminal::IsOpenAnyway() const {
    return IsWorkOrderGated() ? DailyTaskManager::IsGarageUnlocked(_terminalId) : UnlockCost() < 1;
}

void GarageTerminal::LoadSaveData(const GarageTerminalSaveData& data) {
    SERVER_ONLY();
    ServerCancelHold(); // nobody pays for a purchase begun in the old world
    _insertSpent = false;
    _unlocked = data.unlocked || IsOpenAnyway();
    Send<&GarageTerminal::RpcCancelFill>(); // the bar may still be full
    if (_unlocked) return ApplyUnlock();
    for (const auto& door : _doors)
        if (door) door->ServerClose();
    RefreshDisplay();
    AnyUnlockChanged().Raise();
}
