#include "game/broadcast/PAHistory.h"

#include "engine/base/Log.h"
#include "engine/base/OrderedMap.h"
#include "engine/objects/Peer.h"
#include "game/save/SavePart.h"
#include "game/session/SessionOrder.h"

DESCRIBE_RECORD(PASaidEntry, announcementId, timesSaid, occurrencePosition, hasPosition)
DESCRIBE_RECORD(PAHistorySaveData, entries)

namespace {
struct Said {
    int times = 0, position = 0;
};
PeerLocal<OrderedMap<std::string, Said>> s_said;

SessionHook s_reset(SessionStep::ServerReset, "PAHistory", &PAHistory::Reset);

Said Find(std::string_view id) {
    const Said* said = s_said->Find(id);
    return said ? *said : Said();
}
}

namespace PAHistory {

int TimesSaid(std::string_view id) { return Find(id).times; }

int Position(std::string_view id) { return Find(id).position; }

void Record(const std::string& id, bool advancePosition) {
    if (id.empty()) return;
    Said& said = (*s_said)[id];
    ++said.times;
    said.position += advancePosition;
}

void Reset() { s_said->Clear(); }

PAHistorySaveData GetSaveData() {
    PAHistorySaveData data;
    for (auto& [id, said] : *s_said) data.entries.push_back({id, said.times, said.position, true});
    return data;
}

void LoadSaveData(const PAHistorySaveData* data) {
    Reset();
    if (!data) return;
    for (const PASaidEntry& entry : data->entries)
        if (!entry.announcementId.empty()) // saves without positions continue where they would have been
            (*s_said)[entry.announcementId] = {entry.timesSaid, entry.hasPosition ? entry.occurrencePosition
                                                                                  : entry.timesSaid};
    LogInfo("[PA] Restored delivery counts for {} announcement(s)", s_said->Size());
}
}

static std::optional<PAHistorySaveData> Capture() { return PAHistory::GetSaveData(); }
static SavePart s_save(SaveMember::paHistory, &Capture, &PAHistory::LoadSaveData);
