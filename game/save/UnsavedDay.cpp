#include "game/save/UnsavedDay.h"

#include "engine/data/Preferences.h"
#include "engine/objects/Peer.h"
#include "game/notices/Tips.h"
#include "game/save/SaveManager.h"
#include "game/save/SaveSlots.h"
#include "game/session/SessionOrder.h"

#include <optional>
#include <set>

namespace {
constexpr const char* Key = "UnsavedDaySlot";

struct Repeated {
    std::optional<int> day;
    std::set<uint64_t> told; // players
};
PeerLocal<Repeated> s_repeated;

SessionHook s_stop(SessionStep::ServerStop, "UnsavedDay", &UnsavedDay::ServerEnd);
}

void UnsavedDay::ServerBegin() {
    if (!SaveSlots::KeepsFiles()) return;
    Preferences& preferences = Peer::Current().GetPreferences();
    preferences.Set(Key, std::to_string(SaveSlots::Current().selectedSlot));
    if (!preferences.Flush()) Tips::ShowUnremembered("Tip_CantSave");
}

void UnsavedDay::ServerEnd() {
    *s_repeated = {};
    Preferences& preferences = Peer::Current().GetPreferences();
    if (!preferences.Find(Key)) return;
    preferences.Erase(Key);
    preferences.Flush();
}

void UnsavedDay::ServerCheck() {
    const std::string* slot = Peer::Current().GetPreferences().Find(Key);
    if (!slot || *slot != std::to_string(SaveSlots::Current().selectedSlot)) return;
    ServerEnd();
    s_repeated->day = SaveManager::Today();
}

bool UnsavedDay::ServerMustTell(uint64_t player) {
    return s_repeated->day == SaveManager::Today() && s_repeated->told.insert(player).second;
}
