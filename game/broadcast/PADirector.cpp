#include "game/broadcast/PADirector.h"

#include "engine/audio/AudioMixer.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Log.h"
#include "engine/data/Unicode.h"
#include "engine/math/Random.h"
#include "engine/math/Scalar.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/broadcast/ObjectiveBanner.h"
#include "game/broadcast/PAHistory.h"

#include <algorithm>

COMPONENT_CLASS(PADirector) {
    FIELDS(source, banner, secondsPerCharacter, minLineSeconds, subtitleTypeFraction, minTypeSeconds,
           maxQueued, staleAfterSeconds, queueGapSeconds);
    RPC(RpcAnnounce);
    RPC(RpcStopSpeaking);
}

static constexpr double Never = std::numeric_limits<double>::infinity();

void PADirector::Awake() {
    *s_instance = this;
    if (!source) LogError("PADirector: 'source' is not assigned.");
    if (!banner) LogError("PADirector: 'banner' is not assigned.");
    if (PAScript::Instance().announcements.empty())
        LogError("PADirector: Resources/Data/pa.json has no announcements");
}

void PADirector::OnDestroy() {
    if (Instance() != this) return;
    *s_instance = nullptr;
    AudioMixer::Main().Set("UnderSpeech", 0);
}

void PADirector::Update() {
    if (IsServer()) ServerPumpQueue();
    MakeRoomForSpeech();
}

// The queue

void PADirector::ServerAnnounce(const std::string& id, const std::string& argument, bool argumentIsKey,
                                OnSpoken onSpoken) {
    SERVER_ONLY();
    Pending pending{
        .id = id, .argument = argument, .argumentIsKey = argumentIsKey, .onSpoken = std::move(onSpoken)};
    const PAAnnouncementDef* announcement = PAScript::Instance().Find(id);
    if (!announcement) {
        LogError("[PA] no pa.json entry with id '{}'", id);
        return pending.Answer(false);
    }
    for (const Pending& other : _queue) {
        if (other.id != id || other.argument != argument) continue;
        LogInfo("[PA] '{}' already queued", id);
        return pending.Answer(false);
    }
    while (int(_queue.size()) >= Max(maxQueued, 1)) {
        auto oldest = std::ranges::min_element(_queue, {}, &Pending::queuedAt);
        Pending dropped = std::move(*oldest);
        _queue.erase(oldest);
        LogInfo("[PA] queue full, dropped '{}' for '{}'", dropped.id, id);
        dropped.Answer(false);
    }
    float patience = announcement->within.value_or(staleAfterSeconds);
    pending.queuedAt = Time::Now();
    pending.staleAt = patience > 0 ? pending.queuedAt + double(patience) : Never;
    if (announcement->important) {
        _queue.push_front(std::move(pending));
        _jumpQueue = true;
        return ServerPumpQueue();
    }
    auto next = std::ranges::upper_bound(_queue, pending.staleAt, {}, &Pending::staleAt);
    _queue.insert(next, std::move(pending));
}

void PADirector::ServerAnnounceOnce(const std::string& id) {
    SERVER_ONLY();
    PADirector* announcer = Instance();
    if (announcer && !id.empty() && PAHistory::TimesSaid(id) == 0) announcer->ServerAnnounce(id);
}

void PADirector::ServerPumpQueue() {
    if (_queue.empty() || (!std::exchange(_jumpQueue, false) && Time::Now() < _busyUntil)) return;
    while (!_queue.empty()) {
        Pending pending = std::move(_queue.front());
        _queue.pop_front();
        bool isStale = Time::Now() > pending.staleAt;
        if (isStale)
            LogInfo("[PA] dropped '{}' after waiting {:.0f}s", pending.id, Time::Now() - pending.queuedAt);
        bool spoken = !isStale && ServerSpeak(pending);
        pending.Answer(spoken);
        if (spoken) return;
    }
}

bool PADirector::ServerSpeak(const Pending& pending) {
    const PAScript& script = PAScript::Instance();
    const PAAnnouncementDef& announcement = *script.Find(pending.id);
    Wording wording = Draw(announcement);
    if (wording.option < 0) return false;
    bool withChime = ServerQuietSeconds() >= script.leadInMinQuiet;
    PAHistory::Record(pending.id, wording.advances);
    _busyUntil = Time::Now() +
                 double(EstimateSeconds(announcement, wording, pending, withChime, true) + queueGapSeconds);
    Send<&PADirector::RpcAnnounce>(pending.id, wording.occurrence, wording.option, pending.argument,
                                   pending.argumentIsKey, withChime);
    return true;
}

// Callers may announce again when they are answered, so the old entries leave the queue first.
void PADirector::ServerClearQueue(const std::string& reason) {
    SERVER_ONLY();
    if (_queue.empty()) return;
    LogInfo("[PA] dropped {} announcement(s){}{}", _queue.size(), reason.empty() ? "" : ": ", reason);
    std::deque<Pending> dropped = std::exchange(_queue, {});
    _jumpQueue = false;
    for (const Pending& pending : dropped) pending.Answer(false);
}

float PADirector::ServerQuietSeconds() const { return float(Time::Now() - _busyUntil); }

// Choosing the words

PADirector::Wording PADirector::Draw(const PAAnnouncementDef& announcement) {
    auto [occurrence, advances] = announcement.EligibleIndexFor(PAHistory::Position(announcement.id));
    if (occurrence < 0) {
        LogError("[PA] '{}' has nothing readable (no occurrences, or all remaining ones gated by 'requires')",
                 announcement.id);
        return {};
    }
    int option = PickOption(announcement, occurrence);
    if (option < 0)
        LogError("[PA] '{}' occurrence {} has no options in pa.json", announcement.id, occurrence);
    return {occurrence, option, advances};
}

// Never the same twice in a row.
int PADirector::PickOption(const PAAnnouncementDef& announcement, int occurrence) {
    int count = int(announcement.occurrences[size_t(occurrence)].options.size());
    if (count <= 1) return count - 1;
    Random& dice = Dice();
    int picked = dice.Int(0, count);
    std::string key = fmt::format("{}#{}", announcement.id, occurrence);
    const int* last = _lastOption.Find(key);
    if (last && *last == picked) picked = (picked + 1 + dice.Int(0, count - 1)) % count;
    return _lastOption[key] = picked;
}

float PADirector::ServerEstimateSeconds(const std::string& id) const {
    SERVER_ONLY(0);
    const PAAnnouncementDef* announcement = PAScript::Instance().Find(id);
    if (!announcement) return 0;
    int occurrence = announcement->EligibleIndexFor(PAHistory::Position(id)).occurrence;
    if (occurrence < 0) return 0;
    bool withChime = ServerQuietSeconds() >= PAScript::Instance().leadInMinQuiet;
    float longest = 0;
    for (size_t i = 0; i < announcement->occurrences[size_t(occurrence)].options.size(); ++i)
        longest = Max(longest, EstimateSeconds(*announcement, {occurrence, int(i)}, {}, withChime, false));
    return longest;
}

float PADirector::EstimateSeconds(const PAAnnouncementDef& announcement, Wording wording,
                                  const Pending& pending, bool withChime, bool withTrailingHold) const {
    const PAScript& script = PAScript::Instance();
    auto span = [](float seconds, float pause) { return Max(0, seconds + Min(0, pause)) + Max(0, pause); };
    float total = 0;
    auto chime = withChime ? PAScript::ClipFor(script.LeadInFor(announcement)) : nullptr;
    if (chime) total += span(chime->Length(), script.LeadInPauseFor(announcement));

    auto& lines = announcement.occurrences[size_t(wording.occurrence)].options[size_t(wording.option)];
    for (const PALine& line : lines) {
        if (line.IsEmpty()) continue;
        auto clip = PAScript::ClipFor(line.ClipName());
        float seconds = clip ? clip->Length() : HoldSecondsFor(line, pending.argument, pending.argumentIsKey);
        if (&line != &lines.back())
            total += span(seconds, line.pause.value_or(script.defaultPause));
        else if (withTrailingHold)
            total += seconds + line.hold.value_or(script.defaultHold);
        else
            total += Max(0, seconds - line.tail.value_or(script.defaultTail));
    }
    return Max(0, total);
}

float PADirector::HoldSecondsFor(const PALine& line, const std::string& argument, bool argumentIsKey) const {
    size_t length = Utf16Length(ObjectiveBanner::Line{line.key, argument, argumentIsKey}.Text());
    return Max(minLineSeconds, secondsPerCharacter * float(length));
}

// For developers

void PADirector::LogHistory(std::string_view) {
    if (!NetworkServer::IsActive()) return LogInfo("[PA] server only");
    std::string said = "[PA] said so far (id: times, cursor):\n";
    for (const PASaidEntry& entry : PAHistory::GetSaveData().entries)
        said += fmt::format("   {}: {}x, cursor {}{}\n", entry.announcementId, entry.timesSaid,
                            entry.occurrencePosition,
                            entry.timesSaid == entry.occurrencePosition ? "" : "   <- skipped a gated beat");
    LogInfo("{}", said);
    for (const PAAnnouncementDef& announcement : PAScript::Instance().announcements) {
        auto isGated = [](const PAOccurrence& each) { return !each.needs.empty(); };
        if (!std::ranges::any_of(announcement.occurrences, isGated)) continue;
        int cursor = PAHistory::Position(announcement.id);
        auto next = announcement.EligibleIndexFor(cursor);
        std::string gates =
            fmt::format("[PA] '{}' cursor {} -> would read occurrence {}{}\n", announcement.id, cursor,
                        next.occurrence, next.advances ? "" : " (SKIPPING ahead; cursor stays)");
        for (size_t i = 0; i < announcement.occurrences.size(); ++i) {
            gates +=
                fmt::format("     [{}] {}", i, isGated(announcement.occurrences[i]) ? "requires" : "ungated");
            for (const std::string& id : announcement.occurrences[i].needs)
                gates += fmt::format(" {} ({})", id, PAHistory::TimesSaid(id) > 0 ? "met" : "NOT MET");
            gates += '\n';
        }
        LogInfo("{}", gates);
    }
}
