// The crew's money: an account for each player who was ever in this world. Only the server has them, and nothing else
// changes a balance. Players read their own from their PlayerController.
//
// Amounts are in cents. A reason is a text's key, "Reason_Deposit_Payout", or a packed text. An account keeps its name
// if none is given.
//
//     if (!FinanceManager::Debit(player.steamId, price, player.steamName, "Reason_Vending_Pill")) Refuse();
#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "engine/objects/Singleton.h"
#include "game/economy/PlayerAccount.h"

class FinanceManager : public NetworkComponent, public Singleton<FinanceManager> {
    COMPONENT(FinanceManager, NetworkComponent);

public:
    // On the server. A player whose id isn't known yet (0) has no account and can't pay for anything.
    static PlayerAccount* GetOrCreateAccount(uint64_t player, const std::string& name);
    static const PlayerAccount* GetAccount(uint64_t player);
    void ServerNoteRoom(uint64_t player, int room); // where they live now, and nobody else does
    static void Credit(uint64_t player, int amount, const std::string& name, const std::string& reason,
                       bool notifyClient = true);
    static bool Debit(uint64_t player, int amount, const std::string& name, const std::string& reason,
                      bool notifyClient = true); // false if the balance is too low
    static int ServerTransfer(uint64_t from, uint64_t to, int cents, const std::string& fromName,
                              const std::string& toName); // returns what was moved, at most the whole balance
    // Tells a player about a change that was made without notice.
    static void ServerNotifyClient(uint64_t player, int signedAmount, const std::string& reason);
    static void AddShopSpending(int amount);
    static int GetGlobalShopSpending();

    static Event<>& ServerOnBalanceMoved();                                 // after a transfer
    static Event<uint64_t, int, const std::string&>& ServerOnTransaction(); // player, signed amount, reason

    // On the player's own peer: signed amount, reason, and whether the balance changed long before.
    static Event<int, const std::string&, bool>& OnTransaction();

    // Asks the server for the account of somebody in the session; the answer comes as an event.
    void CmdRequestAccount(Connection& sender, uint64_t player);
    static Event<const PlayerAccount&>& OnAccountReceived();

    FinanceSaveData GetSaveData() const;
    void LoadSaveData(const FinanceSaveData& data);

    void CreditLocalAccount(); // for developers

protected:
    void Awake() override;
    void OnServerStart() override;

private:
    static void Publish(const PlayerAccount& account);
    void PublishAll();
    static void Notify(uint64_t player, int signedAmount, const std::string& reason, bool notifyClient);
    void SendNotice(uint64_t player, int signedAmount, const std::string& reason, bool deferred);
    void ServerAddEarningsStat(uint64_t player, int cents);
    void TargetTransactionOccurred(Connection&, int signedAmount, std::string reason, bool deferred);
    void TargetAccountResponse(Connection&, PlayerAccount account);

    int _startingBalance = 2000;
    OrderedMap<uint64_t, PlayerAccount> _accounts;
    int _globalShopSpending = 0;
    OrderedMap<uint64_t, int> _earningsCentsCarry; // cents towards the next whole dollar, for the statistics
};
