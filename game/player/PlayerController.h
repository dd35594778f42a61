// A connection's player: its index, name and identity, money and tips. It exists as long as the connection, through
// scene changes and however often its character is recreated.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/net/Sync.h"
#include "engine/net/SyncList.h"
#include "engine/objects/Event.h"
#include "engine/objects/Routine.h"
#include "game/services/PlayerProof.h"

class Player;

class PlayerController : public NetworkComponent {
    COMPONENT(PlayerController, NetworkComponent);

public:
    Sync<int> index{this, -1, &PlayerController::OnIndexChanged}; // 0 to 3; -1 until the server assigns one
    Sync<std::string> steamName{this, &PlayerController::OnNameChanged};
    Sync<uint64_t> steamId{this, &PlayerController::OnIdChanged}; // without Steam, the machine's own id
    Sync<int> balanceCents{this};
    Sync<bool> balanceKnown{this};
    Sync<bool> tipsReady{this};
    SyncList<std::string> seenTips{this};

    static PlayerController* Of(const Connection* client); // on the server; null without one

    Ref<Player> player;              // the character
    std::string DisplayName() const; // even for players without a name
    std::string SyncedName() const;  // the same for state and messages, see WorkerName
    Event<> SteamNameChanged, SteamIdChanged;

    void ServerOpenAccount(); // also after a loaded world has replaced the accounts
    void ServerSetBalance(int cents);
    void ServerClearBalance();
    void ServerPushSeenTips(); // from the world's history of tips, once it is loaded
    void ServerClearSeenTips();
    void ServerShowTip(std::string key, bool eachTime = false); // otherwise once in this world
    static void ServerShowTipToAll(const std::string& key, bool eachTime = false);
    void SpawnPlayer();
    void SpawnPlayer(Vector3 position, Quaternion rotation);

    void CmdSetPlayerName(std::string name);
    void CmdSetSteamId(uint64_t id, PlayerProof proof);
    void CmdMarkTipSeen(std::string key);
    void CmdResetSeenTips();

protected:
    void OnServerStart() override;
    void OnLocalPlayerStart() override;
    void Start() override;
    void OnDestroy() override;

private:
    void OnIndexChanged(int, int) { SteamNameChanged.Raise(); } // it is used if there is no name
    void OnNameChanged(const std::string& before, const std::string& now);
    void OnIdChanged(uint64_t, uint64_t) { SteamIdChanged.Raise(); }
    void TargetShowTip(Connection& client, std::string key, bool eachTime);
    void ServerReturnToRoom();
    void ServerMoveTo(int room);
    bool ServerIsVouchedFor() const;
    bool ServerAccepts(const PlayerProof& proof) const;
    bool ServerMayHave(uint64_t id) const;
    uint64_t ServerDisambiguate(uint64_t id) const;
    Routine Register();
    Routine ServerTakeNames();

    bool _identified = false; // the server has accepted an id from the owner
    std::string _key;         // the owner's, on the server

    std::optional<std::string> _chosenName; // by the owner, until it counts
    RoutineHandle _naming;
};
