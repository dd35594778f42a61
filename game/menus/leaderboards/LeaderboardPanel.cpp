/*
 * Shows one leaderboard at a time, chosen by three groups of buttons that write to `_tab`, `_crew`
 * and `_filter`. A click, a language change and the opening of the panel lead to Refresh, which
 * empties the list and starts two reads: one for the list and one for the player's own row. Both
 * go through ReadCached, which answers at once from `_cache` or later from SteamLeaderboards. An
 * answer is shown only while `_request` still has the number it was started with, so a slow one
 * can't replace a newer choice.
 */
#include "game/menus/leaderboards/LeaderboardPanel.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/daycycle/SpeedrunTimer.h"
#include "game/services/LeaderboardIds.h"
#include "game/services/SteamManager.h"
#include "game/words/LocalizationManager.h"
#include "game/words/Money.h"

COMPONENT_CLASS(LeaderboardPanel) {
    PRIVATE_FIELDS(buttonTemplate, tabContainer, crewContainer, filterContainer, rowTemplate, scroll,
                   statusText, yourRow, globalCount, aroundCount, cacheSeconds);
}

namespace {
enum class Format { Time, Money, Volume, Count };

struct Tab {
    const char* titleKey;
    const char* board; // null: there is one for each crew size
    Format format;
};
// `_tab` is an index into this table, so the first entry is the one shown at first.
constexpr Tab Tabs[] = {
    {"Leaderboard_Tab_Speedrun", nullptr, Format::Time},
    {"Leaderboard_Tab_Earnings", LeaderboardIds::Earnings, Format::Money},
    {"Leaderboard_Tab_DreamEggs", LeaderboardIds::DreamEggs, Format::Count},
    {"Leaderboard_Tab_Shells", LeaderboardIds::ShellsPeeled, Format::Count},
    {"Leaderboard_Tab_Terrain", LeaderboardIds::TerrainVolume, Format::Volume},
};
// `_crew` is the crew size itself, so it is one more than the index here.
constexpr const char* CrewKeys[] = {"Leaderboard_Crew_1", "Leaderboard_Crew_2", "Leaderboard_Crew_3",
                                    "Leaderboard_Crew_4"};
// `_filter` is an index into this table and not a Scope, so the buttons' order doesn't depend on
// the enum.
constexpr std::pair<SteamLeaderboards::Scope, const char*> Filters[] = {
    {SteamLeaderboards::Scope::Global, "Leaderboard_Filter_Global"},
    {SteamLeaderboards::Scope::Friends, "Leaderboard_Filter_Friends"},
    {SteamLeaderboards::Scope::AroundMe, "Leaderboard_Filter_AroundMe"},
};

std::string Grouped(int number) { return FormatValue(number, "N0", LocalizationManager::CurrentCulture()); }

std::string RankText(int rank) { return "#" + Grouped(rank); }

// The platform reports names later if it doesn't know them yet.
std::string NameOf(uint64_t steamId) {
    // Needs a running platform; Refresh stops before any reading if there is none.
    PlayersPlatform& platform = *SteamManager::Platform();
    if (steamId == platform.User()) return platform.UserName();
    // The ellipsis holds the place until userChanged reports the name and OnUserChanged writes it
    // into the row.
    return platform.FetchUser(steamId, true) ? "…" : platform.NameOf(steamId);
}
}

void LeaderboardPanel::Awake() {
    CheckScene();
    if (_buttonTemplate) _buttonTemplate->gameObject.SetActive(false);
    if (_rowTemplate) _rowTemplate->gameObject.SetActive(false);
}

// Only reports what is missing. The methods test these references again before use, so an
// incomplete scene loses just the parts concerned.
void LeaderboardPanel::CheckScene() const {
    auto check = [&](bool isThere, const char* what) {
        if (!isThere) LogError("[LeaderboardPanel] '{}' has no {}.", gameObject.name, what);
    };
    check(bool(_buttonTemplate), "Button Template"), check(bool(_tabContainer), "Tab Container");
    check(bool(_crewContainer), "Crew Container"), check(bool(_filterContainer), "Filter Container");
    check(bool(_rowTemplate), "Row Template"), check(bool(_statusText), "Status Text");
    check(bool(_yourRow), "Your Row");
}

void LeaderboardPanel::OnEnable() {
    // The buttons are made once and kept, and so are the selections when the panel is closed and
    // opened again.
    if (_choices.empty()) Build();
    LocalizationManager::LanguageChanged().Add(this, [this] {
        RefreshButtons();
        Refresh();
    });
    if (PlayersPlatform* platform = SteamManager::Platform())
        platform->userChanged.Add(this, [this](uint64_t user, bool name) {
            if (name) OnUserChanged(user);
        });
    RefreshButtons(); // the language could have changed meanwhile
    Refresh();
}

void LeaderboardPanel::OnDisable() {
    LocalizationManager::LanguageChanged().Remove(this);
    if (PlayersPlatform* platform = SteamManager::Platform()) platform->userChanged.Remove(this);
    // Answers still on their way no longer match, so they can't fill a closed panel. ReadCached
    // keeps them all the same.
    ++_request;
}

// Buttons

void LeaderboardPanel::Build() {
    if (!_buttonTemplate) return;
    for (int i = 0; i < int(std::size(Tabs)); ++i) AddButton(_tabContainer, Tabs[i].titleKey, _tab, i);
    // The first button stands for a crew of 1, not 0, because the value goes to
    // LeaderboardIds::Speedrun as it is.
    for (int i = 0; i < int(std::size(CrewKeys)); ++i) AddButton(_crewContainer, CrewKeys[i], _crew, i + 1);
    for (int i = 0; i < int(std::size(Filters)); ++i)
        AddButton(_filterContainer, Filters[i].second, _filter, i);
}

// The click handler and the Choice both refer to `selection` after this returns, so it must be a
// member of the panel and never a local variable. The buttons of a group share one such member.
void LeaderboardPanel::AddButton(const Ref<RectTransform>& container, const char* key, int& selection,
                                 int value) {
    if (!container) return;
    LeaderboardTabButton& button = Instantiate(*_buttonTemplate, &container->transform);
    // The tests find the buttons by this name, whatever the language.
    button.gameObject.name = key;
    button.gameObject.SetActive(true);
    button.Button()->clicked.Add(this, [this, &selection, value] {
        selection = value;
        RefreshButtons();
        Refresh();
    });
    _choices.push_back({button, key, &selection, value});
}

// A button is marked if its group's shared number equals its own value. With `_filter` at 1,
// Friends is marked and the other two filters are not.
void LeaderboardPanel::RefreshButtons() const {
    for (const Choice& choice : _choices)
        choice.button->Set(LocalizationManager::Get(choice.key), *choice.selection == choice.value);
    // Crew sizes matter only to the tab without a fixed board. `_crew` is kept while they are
    // hidden, so returning to that tab shows the same size again.
    if (_crewContainer) _crewContainer->gameObject.SetActive(!Tabs[_tab].board);
}

// Entries

void LeaderboardPanel::Refresh() {
    // The callbacks take a copy of this number. If a second click makes `_request` 5, the answer
    // to request 4 is dropped.
    int request = ++_request;
    ClearRows();
    if (_scroll) _scroll->SetPosition({0, 1});
    bool hasSteam = SteamManager::Platform();
    // This and the blank own row must come before the reads: a cached answer is shown inside
    // ReadCached, and would be overwritten if they came after.
    SetStatus(hasSteam ? "Leaderboard_Loading" : "Leaderboard_NoSteam");
    SetYourRow(nullptr, hasSteam);
    if (!hasSteam) return;

    std::string board = Tabs[_tab].board ? Tabs[_tab].board : LeaderboardIds::Speedrun(_crew);
    Scope scope = Filters[_filter].first;
    ReadCached(board, scope, scope == Scope::AroundMe ? _aroundCount : _globalCount,
               [=, this](const ReadResult& result) {
                   if (request == _request) ShowEntries(result, scope);
               });
    ReadCached(board, Scope::Me, 1, [=, this](const ReadResult& result) {
        if (request == _request)
            SetYourRow(result.entries.empty() ? nullptr : &result.entries.front(), false);
    });
}

// Failed requests are repeated next time. Answers that come too late to be shown are still kept.
void LeaderboardPanel::ReadCached(const std::string& board, Scope scope, int count,
                                  const std::function<void(const ReadResult&)>& done) {
    // The count isn't part of the key because it follows from the scope. With eight boards and
    // four scopes, the panel stores 32 results at most.
    auto known = _cache.find({board, scope});
    // With 60 seconds, a result read at 100 is used until just before 160.
    if (known != _cache.end() && Time::Unscaled() - known->second.since < double(_cacheSeconds))
        return done(known->second.result);
    SteamLeaderboards::ReadEntries(board, scope, count,
                                   [=, this, self = Ref<LeaderboardPanel>(this)](const ReadResult& result) {
                                       // The panel may be destroyed before the answer comes, so
                                       // this has to be tested before its members are touched.
                                       if (!self) return;
                                       if (result.ok) _cache[{board, scope}] = {Time::Unscaled(), result};
                                       done(result);
                                   });
}

void LeaderboardPanel::ShowEntries(const ReadResult& result, Scope scope) {
    ClearRows();
    if (!result.ok) return SetStatus("Leaderboard_Error");
    if (result.entries.empty())
        return SetStatus(scope == Scope::AroundMe  ? "Leaderboard_EmptyAroundMe"
                         : scope == Scope::Friends ? "Leaderboard_EmptyFriends"
                                                   : "Leaderboard_Empty");
    SetStatus(nullptr);
    if (!_rowTemplate) return;
    uint64_t self = SteamManager::Platform()->User();
    for (const BoardEntry& entry : result.entries) {
        LeaderboardRow& row = Instantiate(*_rowTemplate, _rowTemplate->transform.Parent());
        row.gameObject.SetActive(true);
        row.Set(entry.user, RankText(entry.rank), NameOf(entry.user), ValueText(entry.score),
                entry.user == self);
        // Remembered so that ClearRows destroys these copies but not the template beside them.
        _rows.push_back(row);
    }
}

void LeaderboardPanel::SetStatus(const char* key) const {
    if (!_statusText) return;
    _statusText->gameObject.SetActive(key);
    if (key) _statusText->text = LocalizationManager::Get(key);
}

// Without an entry, the value stays blank while loading and then says that the player has no
// place. The pointer is only used during the call.
void LeaderboardPanel::SetYourRow(const BoardEntry* entry, bool loading) const {
    if (!_yourRow) return;
    const PlayersPlatform* platform = SteamManager::Platform();
    _yourRow->gameObject.SetActive(platform);
    if (!platform) return;
    std::string none = loading ? "" : LocalizationManager::Get("Leaderboard_NotPlaced");
    _yourRow->Set(platform->User(), entry ? RankText(entry->rank) : "—", platform->UserName(),
                  entry ? ValueText(entry->score) : none, true);
}

void LeaderboardPanel::ClearRows() {
    for (const Ref<LeaderboardRow>& row : _rows)
        if (row) Destroy(row->gameObject);
    // Otherwise OnUserChanged would go through rows that are already destroyed.
    _rows.clear();
}

// Uses the format of the current tab, so it is right only for answers to the current request,
// which the callers check first.
std::string LeaderboardPanel::ValueText(int score) const {
    switch (Tabs[_tab].format) {
    // The score is in milliseconds. For 1001 this passes 1.0015, which is cut to 1.001; without
    // the half, a quotient stored slightly too low would lose a millisecond.
    case Format::Time: return SpeedrunTimer::Format((score + 0.5) / 1000); // it truncates to milliseconds
    // The score is in whole dollars and Money counts cents. It is widened first because 30,000,000
    // * 100 doesn't fit into 32 bits.
    case Format::Money: return Money::Rounded(Money::Limit(int64_t(score) * 100));
    case Format::Volume: return LocalizationManager::Get("Leaderboard_Volume", {Grouped(score)});
    case Format::Count: break;
    }
    return Grouped(score);
}

void LeaderboardPanel::OnUserChanged(uint64_t user) const {
    for (const Ref<LeaderboardRow>& row : _rows)
        if (row->SteamId() == user) row->SetName(SteamManager::Platform()->NameOf(user));
}
