// The players in the session, as this peer knows them: each peer lists the controllers that exist on it.
#pragma once

#include "engine/net/NetworkComponent.h"

#include <vector>

class Player;
class PlayerController;

class GameManager : public NetworkComponent {
    COMPONENT(GameManager, NetworkComponent);

public:
    static constexpr int MaxPlayers = 4; // indices 0 to 3

    static GameManager* Instance();
    static std::vector<PlayerController*> Players(); // in the order they registered; a copy
    static int PlayerCount();                        // at least 1
    static std::vector<Player*> Characters();

    void AddPlayer(PlayerController& player);
    void RemovePlayer(PlayerController& player);

    PlayerController* FromIndex(int index) const;
    PlayerController* FromNetId(uint32_t netId) const;
    static PlayerController* FromSteamId(uint64_t id); // none for 0, an id that is not known yet
    static NetworkIdentity* IdentityFromNetId(uint32_t netId);
    PlayerController* ClosestTo(Vector3 point) const; // of those with a character
    int AvailableIndex() const;                       // -1 when all are taken
    std::pair<Vector3, Quaternion> SpawnPoint(int index) const;

    void BackToMenu();

protected:
    void Awake() override;

private:
    std::vector<Ref<PlayerController>> _players;
    bool _returningToMenu = false;
};
