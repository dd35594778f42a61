#include "game/input/SteamPadType.h"

#include "engine/base/Log.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/services/PlayersPlatform.h"
#include "game/services/SteamManager.h"

namespace {

constexpr double RefreshSeconds = 1;

struct Pads {
    enum { Untried, Running, Failed } steamInput = Untried;
    double nextRefresh = 0;
    std::string_view family;
};
PeerLocal<Pads> s_pads;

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
    if (!steam || s_pads->steamInput == Pads::Failed) return "";
    if (s_pads->steamInput == Pads::Untried) {
        s_pads->steamInput = steam->StartGamepads() ? Pads::Running : Pads::Failed;
        if (s_pads->steamInput == Pads::Failed) {
            LogWarning("[SteamPadType] SteamInput.Init failed");
            return "";
        }
    }
    if (Time::Unscaled() < s_pads->nextRefresh) return s_pads->family;
    s_pads->nextRefresh = Time::Unscaled() + RefreshSeconds;
    s_pads->family = "";
    for (int type : steam->GamepadTypes())
        if (s_pads->family.empty()) s_pads->family = FamilyFor(type);
    return s_pads->family;
}

std::string_view SteamPadType::NamingLayout() {
    std::string_view family = Family();
    if (family == "ps4" || family == "ps5") return "DualShockGamepad";
    return family == "switch" ? "SwitchProControllerHID" : "";
}
