#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/agitation/AgitationManager.h"
#include "game/daycycle/DayClock.h"
#include "game/events/EventDirector.h"
#include "game/events/heat/CreatureWarningDirector.h"
#include "game/simulations/CrewSimHarness.h"

#include <algorithm>
#include <filesystem>

static const DayClock* Clock() {
    return EventDirector::Instance() ? EventDirector::Instance()->Clock() : nullptr;
}

void CrewSimHarness::OpenTable() {
    const std::string& data = Peer::Current().options.dataFolder;
    if (data.empty()) return; // this peer keeps no files
    std::string folder = data + "/CrewSim";
    std::string file =
        FormatText("{0}/crewsim_{1:yyyyMMdd_HHmmss}.csv", {std::string_view(folder), LocalTime()});
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    _csv.emplace(file);
    if (!*_csv) {
        LogError("[CrewSim] couldn't open the CSV: {}", file);
        return _csv.reset();
    }
    *_csv << "realSeconds,day,clock,kind,gauge,stationSolvesUsed,detail\n";
    LogInfo("[CrewSim] logging to {}", file);
}

void CrewSimHarness::Write(const char* kind, const std::string& detail) {
    if (!_csv) return;
    const AgitationManager* egg = AgitationManager::Instance();
    const CreatureWarningDirector* station = CreatureWarningDirector::Instance();
    std::string quoted = detail;
    std::ranges::replace(quoted, '"', '\'');
    *_csv << fmt::format("{:.1f},{},{},{},{},{},\"{}\"\n", Time::Unscaled(), EventDirector::CurrentDay(),
                         Clock() ? DayClock::FormatTime(Clock()->InGameMinutes()) : "", kind,
                         egg ? std::to_string(RoundToInt(AgitationManager::Agitation01() * 100)) : "",
                         station ? std::to_string(station->SolvesThisCycle()) : "", quoted);
    if (std::string_view(kind) != "sample") _csv->flush();
}

void CrewSimHarness::Sample() {
    const DayClock* clock = Clock();
    if (!clock || !clock->Running()) return;
    float now = clock->InGameMinutes();
    if (now < _lastSampleClock) _nextSampleClock = now; // a new day, or the first sample
    _lastSampleClock = now;
    if (now < _nextSampleClock) return;
    _nextSampleClock = now + _sampleEveryGameMinutes;

    std::string detail = fmt::format("totals: digs {}, shell hits {}, peels {}, dislodges {}", _counts.digs,
                                     _counts.shellHits, _counts.peels, _counts.dislodges);
    for (const Digger& digger : _diggers)
        detail += fmt::format(" | {}: {}, swings {}, no-heat run {}, failed {}, last {}", digger.label,
                              Time::Now() < digger.busyUntil ? "at station"
                              : digger.digging               ? "digging"
                                                             : "idle",
                              digger.swings, digger.noHeatSwings, digger.failedSwings, digger.lastHit);
    Write("sample", detail);
}
