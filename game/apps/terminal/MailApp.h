// The facility's mail: nobody writes to the crew, but the crew reports every day.
#pragma once

#include "game/apps/terminal/ListTerminalApp.h"

class MailApp : public ListTerminalApp {
    COMPONENT(MailApp, ListTerminalApp);

protected:
    Words GetWords() const override { return {"Mail_Terminal", "Mail_Boot_System", "Mail_Boot_Loading"}; }
    int TabCount() const override { return 2; }
    std::string SubHeader() const override { return L("Mail_Account", {0}); }
    std::string TabName(int tab) const override { return L(tab == 0 ? "Mail_Tab_Inbox" : "Mail_Tab_Outbox"); }
    int RowCount(int tab) const override;
    std::string ListHeader(int tab) const override;
    std::string ListRow(int tab, int row) const override;
    std::string EmptyText(int) const override { return L("Mail_Empty"); }
    bool CanOpen(int tab, int row) const override { return row < RowCount(tab) - 1; }
    void DrawDetail(int tab, int row) override;

private:
    struct Report {
        int team, day;
        bool queued;      // it is still being written
        const char* note; // what it says beyond the usual, or null
    };
    static Report GetReport(int row);
};
