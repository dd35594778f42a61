// The players in the session, as far as this peer knows them: each peer lists the controllers that exist on it.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "engine/objects/Singleton.h"

#include <array>
#include <vector>

class Player;
class PlayerController;

class GameManager : public NetworkComponent, public Singleton<GameManager> {
    COMPONENT(GameManager, NetworkComponent);

public:
    static constexpr int MaxPlayers = 4; // indices 0 to 3

    static std::vector<PlayerController*> GetAllPlayerControllers(); // a copy, in the order they registered
    static std::vector<PlayerController*> GetKnownPlayers();         // those whose identity is known
    static int PlayerCount();                                        // at least 1
    static std::vector<Player*> GetAllPlayerCharacters();

    void AddPlayer(PlayerController& player);
    void RemovePlayer(PlayerController& player);
    static Event<>& SeatsChanged(); // the players who can still join might have changed too

    PlayerController* GetPlayerControllerFromIndex(int index) const;
    PlayerController* GetPlayerControllerFromNetId(uint32_t netId) const;
    static PlayerController* GetPlayerControllerFromSteamId(uint64_t id); // null for 0 or an unknown id
    static NetworkIdentity* GetIdentityFromNetId(uint32_t netId);
    PlayerController* GetClosestPlayerToPoint(Vector3 point) const; // among those with a character
    int GetAvailablePlayerIndex() const;                            // -1 if all are taken
    std::pair<Vector3, Quaternion> GetSpawnPoint(int index) const;
    // The room where this player lived before leaving; if somebody else has moved in, the one at index `now`. Newcomers
    // get one where nobody has left anything, if there is one.
    int ServerFindRoom(uint64_t steamId, int now);
    void ServerNoteResident(uint64_t steamId, int room); // from a saved world

    void BackToMenu();
    static Event<>& MenuWanted(); // the session should end

protected:
    void Awake() override;

private:
    std::vector<Ref<PlayerController>> _players;
    std::array<uint64_t, MaxPlayers> _residents{}; // who last lived in each room
    bool _returningToMenu = false;
};
