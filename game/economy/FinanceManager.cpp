#include "game/economy/FinanceManager.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/economy/LocalizedSyncedString.h"
#include "game/player/GameManager.h"
#include "game/player/PlayerController.h"
#include "game/save/SaveManager.h"
#include "game/save/SavePart.h"
#include "game/services/Achievements.h"
#include "game/services/LocalPlayerIdentity.h"
#include "game/words/Money.h"

#include <algorithm>

COMPONENT_CLASS(FinanceManager) {
    PRIVATE_FIELDS(startingBalance);
    COMMAND(CmdRequestAccount, AnyClient);
    TARGET(TargetTransactionOccurred);
    TARGET(TargetAccountResponse);
}

namespace {
constexpr const char* DeveloperCredit = "Reason_Dev_Credit";

PeerLocal<Event<>> s_balanceMoved;
PeerLocal<Event<uint64_t, int, const std::string&>> s_serverTransaction;
PeerLocal<Event<int, const std::string&, bool>> s_transaction;
PeerLocal<Event<const PlayerAccount&>> s_accountReceived;
}

static SavePart s_save(SaveMember::finance, &FinanceManager::Instance);
Event<>& FinanceManager::ServerOnBalanceMoved() { return *s_balanceMoved; }
Event<uint64_t, int, const std::string&>& FinanceManager::ServerOnTransaction() {
    return *s_serverTransaction;
}
Event<int, const std::string&, bool>& FinanceManager::OnTransaction() { return *s_transaction; }
Event<const PlayerAccount&>& FinanceManager::OnAccountReceived() { return *s_accountReceived; }

void FinanceManager::Awake() {
    if (*s_instance) return Destroy(gameObject);
    *s_instance = this;
}

void FinanceManager::OnServerStart() {
    for (PlayerController* player : GameManager::GetAllPlayerControllers()) player->ServerClearBalance();
    PublishAll();
}

// Accounts

PlayerAccount* FinanceManager::GetOrCreateAccount(uint64_t player, const std::string& name) {
    SERVER_ONLY(nullptr);
    FinanceManager* manager = Instance();
    if (!manager || player == 0) return nullptr;
    PlayerAccount& account = manager->_accounts[player];
    if (account.steamId == 0) account = {.steamId = player, .balance = manager->_startingBalance};
    if (!name.empty()) account.displayName = name;
    Publish(account);
    return &account;
}

void FinanceManager::ServerNoteRoom(uint64_t player, int room) {
    for (auto& [id, account] : _accounts) {
        if (id == player)
            account.room = room;
        else if (account.room == room)
            account.room.reset();
    }
}

const PlayerAccount* FinanceManager::GetAccount(uint64_t player) {
    SERVER_ONLY(nullptr);
    return Instance() ? Instance()->_accounts.Find(player) : nullptr;
}

void FinanceManager::Publish(const PlayerAccount& account) {
    if (PlayerController* player = GameManager::GetPlayerControllerFromSteamId(account.steamId))
        player->ServerSetBalance(account.balance);
}

void FinanceManager::PublishAll() {
    for (PlayerController* player : GameManager::GetAllPlayerControllers()) player->ServerOpenAccount();
}

void FinanceManager::Credit(uint64_t player, int amount, const std::string& name, const std::string& reason,
                            bool notifyClient) {
    SERVER_ONLY();
    if (amount < 1) return;
    PlayerAccount* account = GetOrCreateAccount(player, name);
    if (!account) return;
    account->balance = Money::Add(account->balance, amount);
    account->totalIncome = Money::Add(account->totalIncome, amount);
    Publish(*account);
    Notify(player, amount, reason, notifyClient);
    if (reason != DeveloperCredit) Instance()->ServerAddEarningsStat(player, amount);
}

bool FinanceManager::Debit(uint64_t player, int amount, const std::string& name, const std::string& reason,
                           bool notifyClient) {
    SERVER_ONLY(false);
    if (amount <= 0) return true;
    if (SaveManager::LoadInProgress()) return false; // the account is about to be replaced
    PlayerAccount* account = GetOrCreateAccount(player, name);
    if (!account || account->balance < amount) return false;
    account->balance -= amount;
    account->totalExpenses = Money::Add(account->totalExpenses, amount);
    Publish(*account);
    Notify(player, -amount, reason, notifyClient);
    return true;
}

int FinanceManager::ServerTransfer(uint64_t from, uint64_t to, int cents, const std::string& fromName,
                                   const std::string& toName) {
    SERVER_ONLY(0);
    if (from == to || from == 0 || to == 0 || cents < 1) return 0;
    PlayerAccount* sender = GetOrCreateAccount(from, fromName);
    PlayerAccount* receiver = GetOrCreateAccount(to, toName);
    if (!sender || !receiver) return 0;
    // Whatever the receiver has no room for stays with the sender.
    int moved = std::min({cents, sender->balance, INT32_MAX - std::max(0, receiver->balance)});
    if (moved <= 0) return 0;
    sender->balance -= moved;
    receiver->balance += moved;
    Publish(*sender);
    Publish(*receiver);

    auto reason = [](const char* key, const PlayerAccount& other) {
        const PlayerController* player = GameManager::GetPlayerControllerFromSteamId(other.steamId);
        return LocalizedSyncedString::Pack(key, {player ? player->SyncedName() : other.displayName});
    };
    Instance()->SendNotice(from, -moved, reason("Reason_Transfer_Sent", *receiver), false);
    Instance()->SendNotice(to, moved, reason("Reason_Transfer_Received", *sender), false);
    ServerOnBalanceMoved().Raise();
    return moved;
}

void FinanceManager::CreditLocalAccount() {
    SERVER_ONLY();
    Credit(LocalPlayerIdentity::GetId(), 100000, "", DeveloperCredit);
}

// Notices

void FinanceManager::Notify(uint64_t player, int signedAmount, const std::string& reason, bool notifyClient) {
    ServerOnTransaction().Raise(player, signedAmount, reason);
    if (notifyClient && Instance()) Instance()->SendNotice(player, signedAmount, reason, false);
}

void FinanceManager::ServerNotifyClient(uint64_t player, int signedAmount, const std::string& reason) {
    SERVER_ONLY();
    if (Instance()) Instance()->SendNotice(player, signedAmount, reason, true);
}

void FinanceManager::SendNotice(uint64_t player, int signedAmount, const std::string& reason, bool deferred) {
    PlayerController* controller = GameManager::GetPlayerControllerFromSteamId(player);
    if (controller && controller->Owner())
        Send<&FinanceManager::TargetTransactionOccurred>(*controller->Owner(), signedAmount, reason,
                                                         deferred);
}

void FinanceManager::TargetTransactionOccurred(Connection&, int signedAmount, std::string reason,
                                               bool deferred) {
    OnTransaction().Raise(signedAmount, reason, deferred);
}

// Only whole dollars are counted; the cents wait for the player's next income.
void FinanceManager::ServerAddEarningsStat(uint64_t player, int cents) {
    int64_t total = int64_t(cents) + _earningsCentsCarry[player];
    _earningsCentsCarry[player] = int(total % 100);
    PlayerController* controller = GameManager::GetPlayerControllerFromSteamId(player);
    if (total > 99 && controller)
        Achievements::ServerAddStat(controller->Owner(), "DOLLARS_EARNED", int(total / 100));
}

// Players can look at the accounts of everyone in the session. Asking never creates or renames one.
void FinanceManager::CmdRequestAccount(Connection& sender, uint64_t player) {
    PlayerController* controller = GameManager::GetPlayerControllerFromSteamId(player);
    const PlayerAccount* account = controller ? GetAccount(player) : nullptr;
    if (account) Send<&FinanceManager::TargetAccountResponse>(sender, *account);
}

void FinanceManager::TargetAccountResponse(Connection&, PlayerAccount account) {
    OnAccountReceived().Raise(account);
}

// The crew's spending, and saves

void FinanceManager::AddShopSpending(int amount) {
    SERVER_ONLY();
    if (amount > 0 && Instance())
        Instance()->_globalShopSpending = Money::Add(Instance()->_globalShopSpending, amount);
}

int FinanceManager::GetGlobalShopSpending() {
    SERVER_ONLY(0);
    return Instance() ? Instance()->_globalShopSpending : 0;
}

FinanceSaveData FinanceManager::GetSaveData() const {
    FinanceSaveData data;
    for (const auto& [player, account] : _accounts) data.accounts.push_back(account);
    data.globalShopSpending = _globalShopSpending;
    return data;
}

void FinanceManager::LoadSaveData(const FinanceSaveData& data) {
    SERVER_ONLY();
    auto before = std::exchange(_accounts, {});
    for (const PlayerAccount& account : data.accounts) {
        if (account.steamId == 0) continue;
        PlayerAccount& now = _accounts[account.steamId] = account;
        const PlayerAccount* known = before.Find(account.steamId);
        if (!now.key && known) now.key = known->key; // the player joined after that night
    }
    _globalShopSpending = data.globalShopSpending;
    LogInfo("[FinanceManager] Loaded {} accounts, globalShopSpending={}", _accounts.Size(),
            _globalShopSpending);
    PublishAll();
}
