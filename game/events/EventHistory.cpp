#include "game/events/EventHistory.h"

#include "engine/base/Log.h"
#include "engine/math/Scalar.h"
#include "engine/objects/Peer.h"
#include "game/economy/ResourcePricing.h"
#include "game/save/SavePart.h"
#include "game/session/SessionOrder.h"

#include <algorithm>

DESCRIBE_RECORD(EventOccurrenceEntry, eventId, lastDay, occurrences)
DESCRIBE_RECORD(EventHistorySaveData, entries, rhythmCredit, rhythmAccruedDay, rhythmSpentDay, heatBag,
                lastHeatEventId, heatBagDealt, soldResources)

namespace {
struct History {
    EventHistorySaveData data; // except for what was sold
    std::vector<ResourceType> sold;
};
PeerLocal<History> s_history;

StartUp s_listen(StartUp::Reset, "EventHistory",
                 [] { ResourcePricing::ServerSold().AddStatic(&s_history, &EventHistory::RecordSold); });
SessionHook s_reset(SessionStep::ServerReset, "EventHistory", &EventHistory::Reset);

const EventOccurrenceEntry* Find(std::string_view eventId) {
    const std::vector<EventOccurrenceEntry>& entries = s_history->data.entries;
    auto entry = std::find_if(entries.begin(), entries.end(),
                              [&](const EventOccurrenceEntry& each) { return each.eventId == eventId; });
    return entry == entries.end() ? nullptr : &*entry;
}

EventOccurrenceEntry& FindOrAdd(const std::string& eventId) {
    if (const EventOccurrenceEntry* entry = Find(eventId)) return const_cast<EventOccurrenceEntry&>(*entry);
    return s_history->data.entries.emplace_back(EventOccurrenceEntry{eventId});
}
}

namespace EventHistory {

EventHistorySaveData& Current() { return s_history->data; }

void Record(const std::string& eventId, int day) {
    if (eventId.empty()) return;
    EventOccurrenceEntry& entry = FindOrAdd(eventId);
    entry.lastDay = day;
    ++entry.occurrences;
}

int LastDay(std::string_view eventId) {
    const EventOccurrenceEntry* entry = Find(eventId);
    return entry ? entry->lastDay : NeverRan;
}

int OccurrencesOf(std::string_view eventId) {
    const EventOccurrenceEntry* entry = Find(eventId);
    return entry ? entry->occurrences : 0;
}

void RecordSold(ResourceType type) {
    std::vector<ResourceType>& sold = s_history->sold;
    if (std::find(sold.begin(), sold.end(), type) == sold.end()) sold.push_back(type);
}

const std::vector<ResourceType>& SoldResources() { return s_history->sold; }

void AccrueRhythm(int day, float share) {
    EventHistorySaveData& data = Current();
    if (data.rhythmAccruedDay >= day) return;
    data.rhythmCredit = data.rhythmAccruedDay == 0 ? 1 : Min(data.rhythmCredit + share, 1 + share);
    data.rhythmAccruedDay = day;
}

void SpendRhythm(int day) {
    EventHistorySaveData& data = Current();
    if (data.rhythmSpentDay == day) return;
    data.rhythmCredit = Max(data.rhythmCredit - 1, 0);
    data.rhythmSpentDay = day;
}

void Reset() { *s_history = {}; }

EventHistorySaveData GetSaveData() {
    EventHistorySaveData data = Current();
    for (ResourceType type : SoldResources())
        data.soldResources.emplace_back(TypeOf<ResourceType>().Names()[size_t(type)]);
    return data;
}

void LoadSaveData(const EventHistorySaveData* saved) {
    Reset();
    if (!saved) return;
    Current() = *saved;
    Current().entries.clear();
    Current().soldResources.clear();
    for (const EventOccurrenceEntry& entry : saved->entries)
        if (!entry.eventId.empty()) FindOrAdd(entry.eventId) = entry;
    std::span<const char* const> names = TypeOf<ResourceType>().Names();
    for (const std::string& name : saved->soldResources)
        if (auto found = std::find(names.begin(), names.end(), name); found != names.end())
            RecordSold(ResourceType(found - names.begin()));
    LogInfo("[Events] restored history for {} event(s)", Current().entries.size());
}
}

static std::optional<EventHistorySaveData> Capture() { return EventHistory::GetSaveData(); }
static SavePart s_save(SaveMember::eventHistory, &Capture, &EventHistory::LoadSaveData);
