// A terminal for looking things up: tabs of rows, some of which open a page. The others see what its user sees.
#pragma once

#include "engine/input/Key.h"
#include "game/apps/terminal/TerminalApp.h"

#include <array>

class ListTerminalApp : public TerminalApp {
    COMPONENT(ListTerminalApp, TerminalApp);

public:
    static constexpr int MaxTabs = 3;

    bool ClaimsKey(Key key) const override;
    void CmdSetListView(Connection& sender, int tab, int row0, int row1, int row2, bool detail);

protected:
    virtual int TabCount() const = 0;
    virtual std::string SubHeader() const = 0;
    virtual std::string TabName(int tab) const = 0;
    virtual int RowCount(int tab) const = 0;
    virtual std::string ListHeader(int tab) const = 0;
    virtual std::string ListRow(int tab, int row) const = 0;
    virtual std::string EmptyText(int) const { return ""; }
    virtual bool CanOpen(int, int) const { return false; }
    virtual void DrawDetail(int, int) {} // adds a page's rows

    void HandleInput() override;
    void Observe() override;
    void Render(bool cursor) override;
    void AddControls(std::vector<std::string>& into) const override;
    void OnLoggedIn() override;
    void OnLoggedOut() override { _view = {}; }
    void ServerOnLogout() override { CopyView({}); }

private:
    struct View {
        int tab = 0;
        std::array<int, MaxTabs> rows{}; // the selected row of each tab
        bool detail = false;             // that row's page is open
        bool operator==(const View&) const = default;
    };
    int SelectedRow() const; // of the open tab
    void CopyView(const View& view);
    int ReadSteps();
    bool Move(int steps);
    bool SwitchTab(int steps);
    bool OpenOrClose();
    std::string TabRow() const;
    void DrawList();

    float repeatDelay = 0.35f, repeatInterval = 0.05f; // of a held key

    Sync<int> _syncTab{this}, _syncRow0{this}, _syncRow1{this}, _syncRow2{this};
    Sync<bool> _syncDetail{this};

    View _view;
    double _repeatAt = 0;
    int _repeatDir = 0;
};
