// Who worked at the facility before, back to the first crew, and what was shipped from it.
#pragma once

#include "game/apps/terminal/ListTerminalApp.h"

class RecordsApp : public ListTerminalApp {
    COMPONENT(RecordsApp, ListTerminalApp);

protected:
    Words GetWords() const override { return {"Rec_Terminal", "Rec_Boot_System", "Rec_Boot_Loading"}; }
    bool ShowsClock() const override { return true; }
    int TabCount() const override { return 2; }
    std::string SubHeader() const override;
    std::string TabName(int tab) const override { return L(tab == 0 ? "Rec_Tab_Crews" : "Rec_Tab_Manifest"); }
    int RowCount(int tab) const override;
    std::string ListHeader(int tab) const override;
    std::string ListRow(int tab, int row) const override;
    bool CanOpen(int tab, int) const override { return tab == 0; }
    void DrawDetail(int tab, int row) override;

private:
    struct Crew {
        std::string team, status, specimen;
    };
    Crew GetCrew(int row) const;
};
