#include "engine/base/CrashNote.h"
#include "engine/base/Log.h"
#include "engine/data/Files.h"
#include "engine/data/Unicode.h"
#include "game/devtools/PlaytestUploader.h"
#include "game/devtools/PrivateTexts.h"
#include "game/devtools/ReportFiles.h"

#include <filesystem>
#include <fstream>
#include <sstream>

namespace {

std::string ReadEnd(const std::string& path) {
    constexpr std::streamoff most = 98304;
    std::ifstream file(path, std::ios::ate);
    std::streamoff size = file.tellg();
    if (size <= 0) return "";
    file.seekg(std::max(size - most, std::streamoff(0)));
    std::ostringstream text;
    text << file.rdbuf();
    return size > most ? text.str().substr(text.str().find('\n') + 1) : text.str();
}

// Where the line begins that is `count` lines before `at`.
size_t LinesBefore(std::string_view text, size_t at, int count) {
    while (at > 0 && count-- > 0) {
        at = text.substr(0, at - 1).rfind('\n');
        at = at == text.npos ? 0 : at + 1;
    }
    return at;
}

// The crash note and what led up to it. Without a note, the program was killed or the power went out.
std::string Excerpt(const std::string& log) {
    constexpr int linesBefore = 60;
    constexpr size_t most = 8000;
    size_t mark = log.find(CrashMark);
    if (mark == log.npos) {
        std::string end = log.substr(LinesBefore(log, log.size(), linesBefore));
        return "[no crash marker]\n" + (end.size() > most ? "…" + end.substr(end.size() - most) : end);
    }
    std::string note = log.substr(mark, most); // its first lines say most
    size_t room = most - note.size(), begin = LinesBefore(log, mark, linesBefore);
    if (mark - begin <= room) return log.substr(begin, mark - begin) + note;
    return "…" + log.substr(mark - room, room) + note;
}

std::string CrashLogOf(const std::string& path) {
    PrivateTexts privateTexts;
    std::ifstream told(path + ".lock");
    for (std::string text; std::getline(told, text);) privateTexts.Add(text);
    std::string log = ReadEnd(path + ".log");
    if (log.empty()) return "";
    return ToUtf8(ToUtf32(Excerpt(privateTexts.Scrub(log)))); // no letter is cut in half
}

// False if the report makes no sense.
bool MarkCrash(const std::string& path) {
    std::string name = std::filesystem::path(path).filename();
    try {
        auto report = FromJson<PlaytestReport::Report>(ReadTextFile(path), name);
        if (report.endedCleanly || report.crashed) return true;
        report.crashed = true;
        report.endReason = "crash";
        report.crashLog = CrashLogOf(path);
        ReportFiles::Current().Write(path, report);
        ReportFiles::Current().ForgetLog(path);
        return true;
    } catch (const std::exception& error) {
        LogWarning("[Playtest] Unreadable report {} dropped: {}", name, error.what());
        return false;
    }
}
}

void PlaytestUploader::Recover() {
    constexpr size_t maxQueuedReports = 30;
    ReportFiles& files = ReportFiles::Current();
    std::vector<std::string> paths = files.List();
    std::erase_if(paths, [&](const std::string& path) { return files.Has(path) || !files.Take(path); });
    for (size_t i = 0; i < paths.size(); ++i) {
        bool isTooMany = i + maxQueuedReports < paths.size();
        if (isTooMany || !FileExists(paths[i]) || !MarkCrash(paths[i]))
            files.Delete(paths[i]);
        else
            _queue.push_back(paths[i]);
    }
    Pump();
}
