// The players in the session, as this peer knows them: each peer lists the controllers that exist on it.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"

#include <array>
#include <vector>

class Player;
class PlayerController;

class GameManager : public NetworkComponent {
    COMPONENT(GameManager, NetworkComponent);

public:
    static constexpr int MaxPlayers = 4; // indices 0 to 3

    static GameManager* Instance();
    static std::vector<PlayerController*> GetAllPlayerControllers(); // in the order they registered; a copy
    static std::vector<PlayerController*> GetKnownPlayers();         // of those, whose identity is known
    static int PlayerCount();                                        // at least 1
    static std::vector<Player*> GetAllPlayerCharacters();

    void AddPlayer(PlayerController& player);
    void RemovePlayer(PlayerController& player);
    static Event<>& SeatsChanged(); // so may have who can still join

    PlayerController* GetPlayerControllerFromIndex(int index) const;
    PlayerController* GetPlayerControllerFromNetId(uint32_t netId) const;
    static PlayerController* GetPlayerControllerFromSteamId(uint64_t id); // none for 0, an id not known yet
    static NetworkIdentity* GetIdentityFromNetId(uint32_t netId);
    PlayerController* GetClosestPlayerToPoint(Vector3 point) const; // of those with a character
    int GetAvailablePlayerIndex() const;                            // -1 when all are taken
    std::pair<Vector3, Quaternion> GetSpawnPoint(int index) const;
    // Where this player lived before he left, unless somebody else has moved in: then where he is now.
    int ServerFindRoom(uint64_t steamId, int now);

    void BackToMenu();
    static Event<>& MenuWanted(); // the session is to end

protected:
    void Awake() override;

private:
    std::vector<Ref<PlayerController>> _players;
    std::array<uint64_t, MaxPlayers> _residents{}; // who lived in each room last
    bool _returningToMenu = false;
};
