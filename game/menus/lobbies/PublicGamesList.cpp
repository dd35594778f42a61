/*
 * Searches for public lobbies at intervals, and turns each answer into sorted entries and then
 * into rows. Request starts a search, OnLobbyList receives it, Read drops what this player
 * shouldn't see, and Apply matches rows to entries by lobby. At most one search is pending, and
 * _request tells which. Joins that fail are remembered outside the component, and Read consults
 * them.
 */
#include "game/menus/lobbies/PublicGamesList.h"

#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/hosting/SteamLobby.h"
#include "game/menus/UIShatter.h"
#include "game/menus/lobbies/LobbyFacts.h"
#include "game/services/SteamManager.h"
#include "game/session/Version.h"
#include "game/words/LocalizationManager.h"

#include <algorithm>

COMPONENT_CLASS(PublicGamesList) { PRIVATE_FIELDS(itemTemplate, emptyText, refreshInterval, maxResults); }

namespace {
// Kept for each peer rather than in the list, so that closing and opening the menu doesn't bring a
// failed game back.
struct Joins {
    uint64_t joining = 0; // from this list
    double joiningAt = 0;
    std::map<uint64_t, double> failed; // with the time
};
PeerLocal<Joins> s_joins;
}

void PublicGamesList::NoteJoining(uint64_t lobby) {
    s_joins->joining = lobby;
    s_joins->joiningAt = Time::Unscaled();
}

bool PublicGamesList::RecentlyFailed(uint64_t lobby) {
    constexpr double hiddenFor = 300; // seconds
    auto failed = s_joins->failed.find(lobby);
    return failed != s_joins->failed.end() && Time::Unscaled() - failed->second < hiddenFor;
}

void PublicGamesList::Awake() { _itemTemplate->gameObject.SetActive(false); }

void PublicGamesList::OnEnable() {
    SteamLobby::ConnectFailed().Add(this, [this](const std::string&) { OnConnectFailed(); });
    _emptyText->SetActive(true);
    _sortNext = true;
    PlayersPlatform* steam = SteamManager::Platform();
    if (!steam) return LogWarning("PublicGamesList: Steam not initialized");
    steam->WarmUpRoutes(); // pings can be estimated from then on
    StartRoutine(RefreshAgainAndAgain());
}

void PublicGamesList::OnDisable() {
    SteamLobby::ConnectFailed().Remove(this);
    // The callback refers to this list, so no answer may come once it is closed.
    if (PlayersPlatform* steam = SteamManager::Platform()) steam->Cancel(_request);
    _request = 0;
    for (const auto& [lobby, item] : std::exchange(_items, {}))
        if (item) Destroy(item->gameObject);
}

Routine PublicGamesList::RefreshAgainAndAgain() {
    constexpr double patience = 30; // seconds
    for (;;) {
        // A search that isn't answered within 30 seconds no longer blocks the next one.
        bool waits = _request != 0 && Time::Unscaled() - _requestedAt <= patience;
        const SteamLobby* lobby = SteamLobby::Instance();
        if (!waits && !(lobby && lobby->isConnecting)) Request();
        co_await RealSeconds{_refreshInterval};
    }
}

void PublicGamesList::Request() {
    PlayersPlatform* steam = SteamManager::Platform();
    if (!steam) return;
    // An answer to the old search would otherwise arrive as if it belonged to the new one.
    steam->Cancel(_request);
    _request = steam->FindLobbies({.data = {{"type", "public"}, {"version", ApplicationVersion()}},
                                   .freeSeats = 1,
                                   .atMost = _maxResults},
                                  [this](const auto& lobbies) { OnLobbyList(lobbies); });
    _requestedAt = Time::Unscaled();
}

void PublicGamesList::OnLobbyList(const std::optional<std::vector<uint64_t>>& lobbies) {
    // Cleared even if the search failed, or the routine would go on waiting for it.
    _request = 0;
    // No answer leaves the rows as they are, unlike an empty list, which removes them all.
    if (!lobbies) return;
    std::vector<Entry> entries;
    for (uint64_t lobby : *lobbies)
        if (std::optional<Entry> entry = Read(lobby)) entries.push_back(std::move(*entry));
    std::ranges::stable_sort(entries, &ComesBefore);
    Apply(entries);
}

std::optional<PublicGamesList::Entry> PublicGamesList::Read(uint64_t lobby) {
    const PlayersPlatform& steam = *SteamManager::Platform();
    std::optional<uint64_t> host = Parse<uint64_t>(steam.LobbyData(lobby, "HostAddress"));
    if (!host || *host == steam.User()) return {};
    switch (steam.RelationshipTo(*host)) {
    case Relationship::Friend: // friends have their own list
    case Relationship::Blocked:
    case Relationship::Ignored:
    case Relationship::IgnoredFriend: return {};
    default: break;
    }
    LobbyFacts::Crew crew = LobbyFacts::CrewOf(lobby);
    // The age is negative if the host never reported. MayBeAlive accepts that, but strangers'
    // games need a real heartbeat.
    bool isAlive = SteamLobby::HeartbeatAge(lobby) >= 0 && LobbyFacts::MayBeAlive(lobby);
    if (!crew.HasRoom() || !isAlive || RecentlyFailed(lobby)) return {};

    std::string name = steam.LobbyData(lobby, "host_name");
    int ping = EstimatePing(steam.LobbyData(lobby, "ping_loc"));
    int day = Parse<int>(steam.LobbyData(lobby, "day")).value_or(0);
    bool chill = steam.LobbyData(lobby, "chill") == "1";
    return Entry{lobby, name, Details(day, crew.players, crew.seats, ping, chill), ping, crew.players};
}

int PublicGamesList::EstimatePing(const std::string& location) {
    // Any negative estimate becomes -1, the one value for unknown.
    return location.empty() ? -1 : std::max(-1, SteamManager::Platform()->MillisecondsTo(location));
}

// Joins only the parts that are known: day 7, 2 of 4 players and a ping of 35 give three parts,
// while day 0 and ping -1 leave just "2/4".
std::string PublicGamesList::Details(int day, int players, int maxPlayers, int ping, bool chill) {
    std::string details;
    auto add = [&](const std::string& part) { details += (details.empty() ? "" : "  ·  ") + part; };
    if (day > 0) add(LocalizationManager::Get("Slot_Day", {day}));
    add(fmt::format("{}/{}", players, maxPlayers));
    if (ping >= 0) add(LocalizationManager::Get("Join_Ping", {ping}));
    if (chill) add(LocalizationManager::Get("Menu_ChillMode"));
    return details;
}

// Small differences in ping matter less than company.
bool PublicGamesList::ComesBefore(const Entry& a, const Entry& b) {
    constexpr int bandMilliseconds = 50;
    auto band = [](const Entry& entry) { return entry.ping < 0 ? INT_MAX : entry.ping / bandMilliseconds; };
    // The player counts are swapped between the sides, so that more players come first. Bands are
    // 0 to 49, 50 to 99 and so on; an unknown ping falls into the last.
    return std::tuple(band(a), b.players, a.ping) < std::tuple(band(b), a.players, b.ping);
}

void PublicGamesList::Apply(const std::vector<Entry>& entries) {
    std::erase_if(_items, [&](const auto& shown) {
        bool stays = std::ranges::find(entries, shown.first, &Entry::lobby) != entries.end();
        if (!stays && shown.second) Destroy(shown.second->gameObject);
        return !stays;
    });
    Transform* holder = _itemTemplate->transform.Parent();
    for (const Entry& entry : entries) {
        // Makes an empty reference for a lobby that is new, which the next lines fill with a row.
        Ref<PublicJoinItem>& item = _items[entry.lobby];
        if (!item) {
            item = Instantiate(*_itemTemplate, holder);
            item->gameObject.SetActive(true);
        }
        item->Bind(entry.lobby, entry.hostName, entry.details);
        // Moving each row to the end, in sorted order, leaves them all sorted.
        if (_sortNext) item->transform.SetSiblingIndex(holder->Children().size() - 1);
    }
    // Without any ping the order is provisional, so the next answer may sort again. Later ones
    // must not move rows under the player's cursor.
    if (std::ranges::any_of(entries, [](const Entry& entry) { return entry.ping >= 0; })) _sortNext = false;
    _emptyText->SetActive(entries.empty());
}

// After a failed join from this list, the player should see other games instead.
void PublicGamesList::OnConnectFailed() {
    constexpr double mayTake = 90; // seconds that joining can take
    // Taken out at once, so that a later failure isn't blamed on this game. The time limit covers
    // joins that succeeded: one noted at 100 and a failure at 200 don't belong together, but a
    // failure at 130 hides the game until 430.
    uint64_t lobby = std::exchange(s_joins->joining, 0);
    if (lobby != 0 && Time::Unscaled() - s_joins->joiningAt < mayTake)
        s_joins->failed[lobby] = Time::Unscaled();
    for (UIShatter* button : gameObject.GetAllInChildren<UIShatter>(true)) button->Reassemble();
    // Comes after the failure is noted, so that Read already leaves the game out of this answer.
    Request();
}
