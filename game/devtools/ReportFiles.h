// The playtest reports on disk. Beside a report, under its name with an extension more, lie:
//
//     .lock              held by the game that writes or sends the report; in it, what must not leave the machine
//     .log               that game's log, for what a crash leaves in it
//     .attempts, .sent   how far sending has come, see PlaytestUploader
#pragma once

#include "engine/data/FileLock.h"
#include "game/devtools/Report.h"

#include <map>

class ReportFiles {
public:
    static ReportFiles& Current();

    std::string Folder() const; // empty: this peer keeps no files
    std::string PathOf(const std::string& sessionId) const;
    std::vector<std::string> List() const; // the oldest first

    // Makes a report this game's own, until it is deleted or the game ends. False: it is another running game's.
    bool Take(const std::string& path);
    bool Has(const std::string& path) const { return _locks.contains(path); }
    void Release(const std::string& path) { _locks.erase(path); } // for the next game that starts

    void Write(const std::string& path, const PlaytestReport::Report& report); // beside the game
    void KeepPrivate(const std::string& path, const std::string& text);
    void KeepLog(const std::string& path); // for the case that the game crashes
    void ForgetLog(const std::string& path);
    void Delete(const std::string& path); // with all that lies beside it

private:
    std::map<std::string, FileLock> _locks;
};
