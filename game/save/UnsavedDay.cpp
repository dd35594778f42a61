#include "game/save/UnsavedDay.h"

#include "engine/data/Format.h"
#include "engine/data/Preferences.h"
#include "engine/objects/Peer.h"
#include "game/notices/Tips.h"
#include "game/save/SaveManager.h"
#include "game/save/SaveSlots.h"
#include "game/session/SessionOrder.h"

#include <optional>
#include <set>

namespace {
struct Repeated {
    std::optional<int> day;
    std::set<uint64_t> told; // players
};
PeerLocal<Repeated> s_repeated;

SessionHook s_stop(SessionStep::ServerStop, "UnsavedDay", &UnsavedDay::ServerEnd);

// The same player can be hosting another slot's world at the same time.
std::string Key() { return fmt::format("UnsavedDaySlot{}", SaveSlots::Current().selectedSlot); }
}

void UnsavedDay::ServerBegin() {
    if (!SaveSlots::KeepsFiles()) return;
    Preferences& preferences = Peer::Current().GetPreferences();
    preferences.Set(Key(), std::to_string(SaveManager::Today()));
    if (!preferences.Flush()) Tips::ShowUnremembered("Tip_CantSave");
}

void UnsavedDay::ServerEnd() {
    *s_repeated = {};
    Preferences& preferences = Peer::Current().GetPreferences();
    if (!preferences.Find(Key())) return;
    preferences.Erase(Key());
    preferences.Flush();
}

void UnsavedDay::ServerCheck() {
    const std::string* begun = Peer::Current().GetPreferences().Find(Key());
    // The program may have ended between saving the night and noting that. Then the saved world's day is a later one.
    // It is an earlier one if nights couldn't be saved.
    if (!begun || Parse<int>(*begun).value_or(-1) < SaveManager::Today()) return;
    ServerEnd();
    s_repeated->day = SaveManager::Today();
}

bool UnsavedDay::ServerMustTell(uint64_t player) {
    return s_repeated->day == SaveManager::Today() && s_repeated->told.insert(player).second;
}
