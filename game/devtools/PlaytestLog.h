// Listens to the log for a report: errors become short lines that stay the same from session to session, so that
// readers of many reports can count them.
#pragma once

#include "engine/objects/FrameBudget.h"
#include "engine/objects/LogNotices.h"
#include "game/devtools/PrivateTexts.h"
#include "game/devtools/Report.h"

class PlaytestLog {
public:
    PlaytestLog(PlaytestReport::Report& report, const PrivateTexts& privateTexts); // both must outlive it
    ~PlaytestLog();
    PlaytestLog(const PlaytestLog&) = delete;

    void NoteOnce(const std::string& line);

private:
    void Hear(const LogNotice& notice);
    bool IsFlood();
    std::string Scrub(std::string_view message) const;
    void HearWarning(const std::string& message);
    PlaytestReport::ErrorLine* Find(std::string_view line);
    void AddErrorLine(std::string line);

    PlaytestReport::Report& _report;
    const PrivateTexts& _privateTexts;
    FrameCount _read; // lines
};
