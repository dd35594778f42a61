// The playtest reports on disk. Beside a report, under its name with another extension, there are:
//
//     .lock              held by the game that writes or sends the report; it lists what must not leave the machine
//     .log               that game's log, in case of a crash
//     .attempts, .sent   how far sending has come, see PlaytestUploader
#pragma once

#include "engine/data/FileLock.h"
#include "game/devtools/Report.h"

#include <map>

class ReportFiles {
public:
    static ReportFiles& Current();

    std::string Folder() const; // empty: this peer doesn't save files
    std::string PathOf(const std::string& sessionId) const;
    std::vector<std::string> List() const; // the oldest first

    // Makes a report this game's own, until it is deleted or the game ends. False if another running game has it.
    bool Take(const std::string& path);
    bool Has(const std::string& path) const { return _locks.contains(path); }
    void Release(const std::string& path) { _locks.erase(path); } // for the next game that starts

    void Write(const std::string& path, const PlaytestReport::Report& report); // in the background
    void KeepPrivate(const std::string& path, const std::string& text);
    void KeepLog(const std::string& path); // in case the game crashes
    void ForgetLog(const std::string& path);
    void Delete(const std::string& path); // with everything beside it

private:
    std::map<std::string, FileLock> _locks;
};
