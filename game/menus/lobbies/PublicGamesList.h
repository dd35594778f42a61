// Strangers' games that anybody can join, the nearest first, while it is open. After a failed join, a game is hidden
// for some minutes.
#pragma once

#include "engine/objects/Routine.h"
#include "engine/services/PlayersPlatform.h"
#include "game/menus/lobbies/PublicJoinItem.h"

#include <map>

class PublicGamesList : public Component {
    COMPONENT(PublicGamesList, Component);

public:
    struct Entry {
        uint64_t lobby = 0;
        std::string hostName, details;
        int ping = -1; // round trip in milliseconds; -1: unknown
        int players = 0;
    };
    static bool ComesBefore(const Entry& a, const Entry& b);

    static void NoteJoining(uint64_t lobby);
    static bool RecentlyFailed(uint64_t lobby);
    static int EstimatePing(const std::string& location);
    static std::string Details(int day, int players, int maxPlayers, int ping, bool chill);

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;

private:
    Routine RefreshAgainAndAgain();
    void Request();
    void OnLobbyList(const std::optional<std::vector<uint64_t>>& lobbies);
    static std::optional<Entry> Read(uint64_t lobby); // empty if the game isn't meant for this player
    void Apply(const std::vector<Entry>& entries);
    void OnConnectFailed();

    // Set in content.
    Ref<PublicJoinItem> _itemTemplate; // the rows are its siblings
    Ref<GameObject> _emptyText;
    float _refreshInterval = 15; // seconds
    int _maxResults = 50;

    std::map<uint64_t, Ref<PublicJoinItem>> _items;
    PlayersPlatform::Request _request = 0; // 0: no request is pending
    double _requestedAt = 0;
    bool _sortNext = false; // until the first pings are known; after that, rows keep their places
};
