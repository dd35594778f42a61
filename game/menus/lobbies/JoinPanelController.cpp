/*
 * Keeps a row for each friend whose lobby passes CanJoin. While enabled, a routine asks the
 * platform for fresh presence and lobby data, waits a little for the answers, and then matches the
 * rows to the result by friend. The set of pending lobbies links the two sides: Refresh fills it
 * and the platform's callback empties it. Disabling removes both subscriptions and all rows, so
 * the next opening starts from nothing.
 */
#include "game/menus/lobbies/JoinPanelController.h"

#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/objects/GameObject.h"
#include "game/hosting/SteamLobby.h"
#include "game/menus/UIShatter.h"
#include "game/menus/lobbies/LobbyFacts.h"
#include "game/services/SteamManager.h"
#include "game/session/Version.h"

#include <algorithm>

COMPONENT_CLASS(JoinPanelController) { PRIVATE_FIELDS(itemTemplate, noFriendsText, refreshInterval); }

void JoinPanelController::Awake() { _itemTemplate->gameObject.SetActive(false); }

void JoinPanelController::OnEnable() {
    // The join button breaks when it is used, so after a failure it must be whole again for
    // another try.
    SteamLobby::ConnectFailed().Add(this, [this](const std::string&) {
        for (UIShatter* button : gameObject.GetAllInChildren<UIShatter>(true)) button->Reassemble();
    });
    PlayersPlatform* steam = SteamManager::Platform();
    if (!steam) {
        LogWarning("JoinPanelController: Steam not initialized");
        return _noFriendsText->SetActive(true);
    }
    // Any answer ends the wait for that lobby, whatever its other arguments say.
    steam->lobbyDataChanged.Add(this,
                                [this](uint64_t lobby, uint64_t, bool) { _pendingLobbyData.erase(lobby); });
    StartRoutine(RefreshAgainAndAgain());
}

void JoinPanelController::OnDisable() {
    SteamLobby::ConnectFailed().Remove(this);
    if (PlayersPlatform* steam = SteamManager::Platform()) steam->lobbyDataChanged.Remove(this);
    for (const Ref<FriendJoinItem>& item : std::exchange(_items, {}))
        if (item) Destroy(item->gameObject);
}

uint64_t JoinPanelController::LobbyOf(uint64_t friendId, const GamePlayed& info) {
    // A presence that is missing or unreadable counts as 0, and then the platform's own knowledge
    // of the lobby is used.
    uint64_t told =
        Parse<uint64_t>(SteamManager::Platform()->PresenceOf(friendId, SteamLobby::PresenceLobbyKey))
            .value_or(0);
    return told != 0 ? told : info.lobby;
}

std::vector<JoinPanelController::Game> JoinPanelController::FriendsGames() {
    const PlayersPlatform& steam = *SteamManager::Platform();
    std::vector<Game> games;
    for (uint64_t friendId : steam.Friends()) {
        std::optional<GamePlayed> info = steam.GamePlayedBy(friendId);
        // The lobby may still be 0 here. Refresh needs such friends too, to fetch the presence
        // that may name it; CanJoin drops them later.
        if (info && info->app == steam.App()) games.push_back({friendId, LobbyOf(friendId, *info)});
    }
    return games;
}

Routine JoinPanelController::RefreshAgainAndAgain() {
    while (SteamManager::Initialized()) {
        co_await Refresh();
        // Counted from the end of a refresh: with up to 2 seconds of waiting and the default
        // interval, a round can take 4 seconds.
        co_await Seconds{_refreshInterval};
    }
}

// Requests the latest data, and shows what has arrived after two seconds at most.
Routine JoinPanelController::Refresh() {
    PlayersPlatform* steam = SteamManager::Platform();
    // Lobbies that never answered in the last round must not hold up this one.
    _pendingLobbyData.clear();
    for (auto [friendId, lobby] : FriendsGames()) {
        steam->FetchPresence(friendId);
        if (lobby != 0 && steam->FetchLobbyData(lobby)) _pendingLobbyData.insert(lobby);
    }
    for (int i = 0; i < 20 && !_pendingLobbyData.empty(); ++i) co_await Seconds{0.1};
    // The platform may have shut down during the wait, and Populate uses it without checking.
    if (SteamManager::Initialized()) Populate();
}

static bool CanJoin(uint64_t lobby) {
    const PlayersPlatform& steam = *SteamManager::Platform();
    return lobby != 0 && steam.LobbyData(lobby, "version") == ApplicationVersion() &&
           steam.LobbyData(lobby, "type") != "invite" && steam.LobbyData(lobby, "closed") != "1" &&
           LobbyFacts::MayBeAlive(lobby) && LobbyFacts::CrewOf(lobby).HasRoom();
}

// A row stays as long as its friend does, as the player may be hitting its button.
void JoinPanelController::Populate() {
    std::vector<Game> games = FriendsGames();
    std::erase_if(games, [](const Game& game) { return !CanJoin(game.lobby); });
    std::erase_if(_items, [&](const Ref<FriendJoinItem>& item) {
        bool stays = std::ranges::find(games, item->FriendId(), &Game::friendId) != games.end();
        if (!stays) Destroy(item->gameObject);
        return !stays;
    });
    // Rows follow the hidden template: if it is at 3, they go to 4, 5 and so on, in the order of
    // the friends.
    size_t place = _itemTemplate->transform.SiblingIndex();
    for (auto [friendId, lobby] : games) {
        auto item = std::ranges::find(_items, friendId, [](const auto& each) { return each->FriendId(); });
        if (item == _items.end()) {
            item = _items.insert(item, Instantiate(*_itemTemplate, _itemTemplate->transform.Parent()));
            (*item)->gameObject.SetActive(true);
        }
        (*item)->Init(friendId, lobby);
        (*item)->transform.SetSiblingIndex(++place);
    }
    _noFriendsText->SetActive(games.empty());
}
