#include "engine/base/Log.h"
#include "engine/data/Files.h"
#include "engine/data/Format.h"
#include "engine/data/Preferences.h"
#include "engine/data/Unicode.h"
#include "engine/objects/Peer.h"
#include "engine/services/Http.h"
#include "game/devtools/PlaytestConfig.h"
#include "game/devtools/PlaytestUploader.h"
#include "game/devtools/PrivateTexts.h"
#include "game/devtools/ReportFiles.h"

#include <chrono>
#include <filesystem>

namespace {

// Preferences store times in units of 100 ns since the year 1.
constexpr int64_t TicksPerSecond = 10'000'000, TicksAtEpoch = 621'355'968'000'000'000;
int64_t NowInTicks() { return TicksAtEpoch + int64_t(std::time(nullptr)) * TicksPerSecond; }

std::string BackoffName(const char* destination) { return fmt::format("playtest_backoff_{}", destination); }

bool IsBackedOff(const char* destination) {
    const std::string* until = Peer::Current().GetPreferences().Find(BackoffName(destination));
    return until && Parse<int64_t>(*until).value_or(0) > NowInTicks();
}

void BackOff(const char* destination, int hours) {
    Preferences& preferences = Peer::Current().GetPreferences();
    preferences.Set(BackoffName(destination), std::to_string(NowInTicks() + hours * 3600 * TicksPerSecond));
    preferences.Flush();
}

std::string NameOf(const std::string& path) { return std::filesystem::path(path).filename(); }

void MarkSent(const std::string& path, const char* suffix) {
    try {
        WriteFile(path + ".sent" + suffix, {});
    } catch (const FileError& error) {
        LogWarning("[Playtest] Could not mark {} sent: {}", NameOf(path), error.what());
    }
}

int CountAttempt(const std::string& path, const char* suffix) {
    std::string file = path + ".attempts" + suffix;
    int attempts = 1;
    try {
        if (FileExists(file)) attempts += Parse<int32_t>(ReadTextFile(file)).value_or(0);
        WriteFile(file, AsBytes(std::to_string(attempts)));
    } catch (const FileError&) { // then it is tried more often
    }
    return attempts;
}
}

std::vector<PlaytestUploader::Destination> PlaytestUploader::Destinations() {
    return {{"sheet", PlaytestConfig::EndpointUrl(), "", true, false},
            {"dashboard", PlaytestConfig::DashboardUrl(), "-dashboard", false, true}};
}

void PlaytestUploader::Pump() {
    if (IsIdle() || _uploading.IsRunning()) return;
    if (std::ranges::any_of(Destinations(), [](const Destination& each) { return !each.url.empty(); })) {
        _uploading = StartRoutine(UploadAll());
        return;
    }
    if (!std::exchange(_toldThatTheyStay, true))
        LogInfo("[Playtest] Reports stay in {}: there is no address to send them to",
                ReportFiles::Current().Folder());
    for (const std::string& path : std::exchange(_queue, {})) ReportFiles::Current().Release(path);
}

Routine PlaytestUploader::UploadAll() {
    while (!_queue.empty()) {
        std::string path = _queue.front();
        _queue.pop_front();
        if (FileExists(path)) co_await Upload(path);
    }
}

Routine PlaytestUploader::Upload(std::string path) {
    std::string json;
    try {
        json = ReadTextFile(path);
    } catch (const FileError& error) {
        LogWarning("[Playtest] Could not read {}: {}", NameOf(path), error.what());
        co_return;
    }
    for (Destination destination : Destinations()) {
        std::string sent = path + ".sent" + destination.suffix;
        if (destination.url.empty() || FileExists(sent)) continue;
        if (destination.bestEffort && _isQuitting) co_return;
        co_await Send(path, json, destination);
        if (!FileExists(sent)) co_return; // the next start tries again
    }
    ReportFiles::Current().Delete(path);
}

// The address holds a key, so neither it nor errors that repeat it are logged.
Routine PlaytestUploader::Send(std::string path, std::string json, Destination destination) {
    constexpr int maxAttempts = 5, backoffHours = 24;
    auto [name, url, suffix, okBodyRequired, bestEffort] = destination;
    if (bestEffort && IsBackedOff(name)) {
        MarkSent(path, suffix);
        co_return;
    }
    _sendingBestEffort = bestEffort;
    HttpPost post(url, json, "application/json");
    co_await Until{[&] { return post.IsDone(); }};
    _sendingBestEffort = false;

    int status = post.Status();
    bool isTaken = okBodyRequired ? status == 302 || (status == 200 && Trim(post.Body()) == "ok")
                                  : status >= 200 && status < 300;
    if (isTaken) {
        MarkSent(path, suffix);
    } else if (bestEffort) {
        MarkSent(path, suffix); // it is not offered there again
        BackOff(name, backoffHours);
        LogWarning("[Playtest] {} failed {} (HTTP {}); not sending there for {} h", name, NameOf(path),
                   status, backoffHours);
    } else {
        int attempt = CountAttempt(path, suffix);
        if (status != 0)
            LogError("[Playtest] {} refused {} (HTTP {}, attempt {}): {}", name, NameOf(path), status,
                     attempt, PrivateTexts().Scrub(post.Body()).substr(0, 500));
        if (attempt >= maxAttempts) MarkSent(path, suffix);
    }
}
