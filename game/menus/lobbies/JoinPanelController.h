// Lists the friends whose games can be joined, while it is open.
#pragma once

#include "engine/objects/Routine.h"
#include "engine/services/PlayersPlatform.h"
#include "game/menus/lobbies/FriendJoinItem.h"

#include <set>

class JoinPanelController : public Component {
    COMPONENT(JoinPanelController, Component);

public:
    // 0: none. Friends announce it themselves, as the platform only knows about games that it started.
    static uint64_t LobbyOf(uint64_t friendId, const GamePlayed& info);

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;

private:
    struct Game {
        uint64_t friendId, lobby;
    };
    static std::vector<Game> FriendsGames();
    Routine RefreshAgainAndAgain();
    Routine Refresh();
    void Populate();

    // Set in content.
    Ref<FriendJoinItem> _itemTemplate; // the rows are its siblings
    Ref<GameObject> _noFriendsText;
    float _refreshInterval = 2; // seconds

    std::vector<Ref<FriendJoinItem>> _items;
    std::set<uint64_t> _pendingLobbyData;
};
