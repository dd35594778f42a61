#include "game/devtools/ReportFiles.h"

#include "engine/base/Log.h"
#include "engine/base/LogFile.h"
#include "engine/data/Files.h"
#include "engine/objects/Peer.h"

#include <fcntl.h>
#include <filesystem>
#include <unistd.h>

namespace fs = std::filesystem;

static PeerLocal<ReportFiles> s_files;

ReportFiles& ReportFiles::Current() { return *s_files; }

std::string ReportFiles::Folder() const {
    const std::string& data = Peer::Current().options.dataFolder;
    return data.empty() ? "" : data + "/PlaytestReports";
}

std::string ReportFiles::PathOf(const std::string& sessionId) const {
    return fmt::format("{}/report_{}.json", Folder(), sessionId);
}

std::vector<std::string> ReportFiles::List() const {
    std::vector<std::pair<fs::file_time_type, std::string>> found;
    std::error_code ignored; // the folder might not exist
    for (const auto& entry : fs::directory_iterator(Folder(), ignored)) {
        std::string name = entry.path().filename();
        if (name.starts_with("report_") && name.ends_with(".json"))
            found.emplace_back(entry.last_write_time(ignored), entry.path());
    }
    std::ranges::sort(found);
    std::vector<std::string> paths;
    for (auto& [time, path] : found) paths.push_back(std::move(path));
    return paths;
}

bool ReportFiles::Take(const std::string& path) {
    if (Has(path)) return true;
    std::error_code ignored; // then the lock fails too
    fs::create_directories(Folder(), ignored);
    auto [lock, isNew] = _locks.try_emplace(path, path + ".lock");
    if (lock->second.IsHeld()) return true;
    _locks.erase(lock);
    return false;
}

void ReportFiles::Write(const std::string& path, const PlaytestReport::Report& report) {
    WorkOnFile(path, [path, id = report.sessionId, text = ToJson(report)] {
        try {
            ReplaceFile(path, AsBytes(text));
        } catch (const FileError& error) {
            LogError("[Playtest] Could not write report {}: {}", id, error.what());
        }
    });
}

void ReportFiles::KeepPrivate(const std::string& path, const std::string& text) {
    if (auto lock = _locks.find(path); lock != _locks.end()) lock->second.Append(text + "\n");
}

// Another game can move the log away or replace it when it starts. This hard link still leads to it.
void ReportFiles::KeepLog(const std::string& path) {
    if (LogFileDescriptor() < 0) return;
    std::string open = fmt::format("/proc/self/fd/{}", LogFileDescriptor());
    if (linkat(AT_FDCWD, open.c_str(), AT_FDCWD, (path + ".log").c_str(), AT_SYMLINK_FOLLOW) != 0)
        LogWarning("[Playtest] If this session crashes, its report will be without the log");
}

void ReportFiles::ForgetLog(const std::string& path) { unlink((path + ".log").c_str()); }

void ReportFiles::Delete(const std::string& path) {
    try {
        DeleteFile(path);
        std::string name = fs::path(path).filename().string() + ".";
        for (const auto& entry : fs::directory_iterator(Folder()))
            if (entry.path().filename().string().starts_with(name)) DeleteFile(entry.path());
    } catch (const std::exception& error) {
        LogWarning("[Playtest] Could not delete {}: {}", fs::path(path).filename().string(), error.what());
    }
    _locks.erase(path);
}
