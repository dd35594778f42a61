#include "game/apps/terminal/MailApp.h"

#include "engine/ui/canvas/UiText.h"
#include "game/apps/terminal/LabLore.h"

COMPONENT_CLASS(MailApp) {}

// For the days on which the previous team had something to say.
static const char* NoteOf(int day) {
    switch (day) {
    case 1: return "Mail_Prev_Day1";
    case 8: return "Mail_Prev_Interior";
    case 13: return "Mail_Prev_Outage";
    case 19: return "Mail_Prev_Dirt1";
    case 20: return "Mail_Prev_Dirt2";
    case 21: return "Mail_Prev_Dirt3";
    case 22: return "Mail_Prev_Dirt4";
    case 23: return "Mail_Prev_Dirt5";
    case LabLore::PreviousTeamDays: return "Mail_Unaccounted";
    default: return nullptr;
    }
}

// Today's report comes first; after the crew's own days come those of the previous team.
MailApp::Report MailApp::GetReport(int row) {
    int day = CurrentDay() - row;
    if (day > 0) return {LabLore::CurrentTeam, day, row == 0, nullptr};
    day += LabLore::PreviousTeamDays;
    return {LabLore::PreviousTeam, day, false, NoteOf(day)};
}

// The last row says that older ones are in the archive.
int MailApp::RowCount(int tab) const { return tab == 0 ? 0 : CurrentDay() + LabLore::PreviousTeamDays + 1; }

std::string MailApp::ListHeader(int) const {
    return TerminalText::Columns({{L("Mail_Col_Subject"), Inner() - 20}, {L("Mail_Col_State"), 20}});
}

std::string MailApp::ListRow(int tab, int row) const {
    if (!CanOpen(tab, row)) return L("Mail_Archived");
    Report report = GetReport(row);
    std::string subject = L("Mail_Row", {LabLore::Team(report.team), FormatValue(report.day, "D2")});
    return TerminalText::Columns({{subject + (report.note ? " *" : ""), Inner() - 20},
                                  {L(report.queued ? "Mail_Queued" : "Mail_Sent"), 20}});
}

void MailApp::DrawDetail(int, int row) {
    Report report = GetReport(row);
    for (const std::string& line :
         {L("Mail_To"), L("Mail_From", {LabLore::Facility}),
          L("Mail_Subject", {LabLore::Team(report.team), FormatValue(report.day, "D2")}), std::string()})
        _rows.push_back(Row(line));
    const char* body = report.queued ? "Mail_InProgress" : report.note ? report.note : "Mail_Ok";
    for (const std::string& line : TerminalText::Wrap(L(body, {1}), Inner())) _rows.push_back(Row(line));
    _rows.insert(_rows.end(), {Row(""), Row(L(report.queued ? "Mail_Queued" : "Mail_Sent"))});
}
