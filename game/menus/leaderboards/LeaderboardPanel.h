// The world's leaderboards in the main menu: a tab for each board, the runs' times by crew size, and whom to compare
// yourself with. The player's own row is always below the list.
#pragma once

#include "engine/ui/controls/ScrollView.h"
#include "game/menus/leaderboards/LeaderboardRow.h"
#include "game/menus/leaderboards/LeaderboardTabButton.h"
#include "game/services/SteamLeaderboards.h"

#include <map>

class LeaderboardPanel : public Component {
    COMPONENT(LeaderboardPanel, Component);

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;

private:
    using Scope = SteamLeaderboards::Scope;
    using ReadResult = SteamLeaderboards::ReadResult;

    void CheckScene() const;
    void Build();
    void AddButton(const Ref<RectTransform>& container, const char* key, int& selection, int value);
    void RefreshButtons() const;

    void Refresh();
    void ReadCached(const std::string& board, Scope scope, int count,
                    const std::function<void(const ReadResult&)>& done);
    void ShowEntries(const ReadResult& result, Scope scope);
    void SetStatus(const char* key) const; // null: the list speaks for itself
    void SetYourRow(const BoardEntry* entry, bool loading) const;
    void ClearRows();
    std::string ValueText(int score) const;
    void OnUserChanged(uint64_t user) const;

    // Set in content.
    Ref<LeaderboardTabButton> _buttonTemplate;
    Ref<RectTransform> _tabContainer, _crewContainer, _filterContainer;
    Ref<LeaderboardRow> _rowTemplate; // the rows are its siblings
    Ref<ScrollView> _scroll;
    Ref<UiText> _statusText;
    Ref<LeaderboardRow> _yourRow;
    int _globalCount = 50, _aroundCount = 15;
    float _cacheSeconds = 60;

    struct Choice {
        Ref<LeaderboardTabButton> button;
        const char* key;
        const int* selection;
        int value; // what the selection means when this one is selected
    };
    std::vector<Choice> _choices;
    int _tab = 0, _crew = 1, _filter = 0;

    std::vector<Ref<LeaderboardRow>> _rows;
    int _request = 0; // answers to earlier ones are ignored
    struct Known {
        double since = 0;
        ReadResult result;
    };
    std::map<std::pair<std::string, Scope>, Known> _cache;
};
