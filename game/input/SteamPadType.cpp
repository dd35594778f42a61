#include "game/input/SteamPadType.h"

#include "engine/base/Log.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/services/PlayersPlatform.h"
#include "game/services/SteamManager.h"

namespace {

constexpr double RefreshSeconds = 1;

struct State {
    enum { Untried, Running, Failed } steamInput = Untried;
    double nextRefresh = 0;
    std::string_view family;
};
PeerLocal<State> s_state;

std::string_view FamilyFor(int inputType) {
    switch (inputType) {
    case 5:
    case 12: return "ps4";
    case 8:
    case 10: return "switch";
    case 13: return "ps5";
    case 14: return "steamdeck";
    default: return "";
    }
}
}

std::string_view SteamPadType::Family() {
    PlayersPlatform* steam = SteamManager::Platform();
    if (!steam || s_state->steamInput == State::Failed) return "";
    if (s_state->steamInput == State::Untried) {
        s_state->steamInput = steam->StartGamepads() ? State::Running : State::Failed;
        if (s_state->steamInput == State::Failed) {
            LogWarning("[SteamPadType] SteamInput.Init failed");
            return "";
        }
    }
    if (Time::Unscaled() < s_state->nextRefresh) return s_state->family;
    s_state->nextRefresh = Time::Unscaled() + RefreshSeconds;
    s_state->family = "";
    for (int type : steam->GamepadTypes())
        if (s_state->family.empty()) s_state->family = FamilyFor(type);
    return s_state->family;
}

std::string_view SteamPadType::NamingLayout() {
    std::string_view family = Family();
    if (family == "ps4" || family == "ps5") return "DualShockGamepad";
    return family == "switch" ? "SwitchProControllerHID" : "";
}
