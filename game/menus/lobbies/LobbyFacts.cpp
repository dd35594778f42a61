#include "game/menus/lobbies/LobbyFacts.h"

#include "engine/data/Format.h"
#include "engine/data/Unicode.h"
#include "game/services/SteamLobby.h"
#include "game/services/SteamManager.h"
#include "game/session/MyNetworkManager.h"

namespace LobbyFacts {

Crew CrewOf(uint64_t lobby) {
    const PlayersPlatform& steam = *SteamManager::Platform();
    const MyNetworkManager* manager = MyNetworkManager::Instance();
    std::optional<int> told = Parse<int>(steam.LobbyData(lobby, "player_count"));
    return {told && *told >= 0 ? *told : int(steam.LobbyMembers(lobby).size()),
            manager ? manager->maxConnections : 4};
}

bool MayBeAlive(uint64_t lobby) {
    return SteamLobby::HeartbeatAge(lobby) <= SteamLobby::HeartbeatStaleSeconds;
}

std::string ShownName(std::string_view name) {
    constexpr size_t longest = 40;
    constexpr int mostMarks = 2;     // on one letter: piles of them cover other rows
    auto isUnseen = [](char32_t c) { // control characters, and those that turn the way of writing
        return c < ' ' || (c >= 0x7F && c < 0xA0) || (c >= 0x200B && c < 0x2010) ||
               (c >= 0x2028 && c < 0x202F) || (c >= 0x2060 && c < 0x2070) || c == 0xFEFF;
    };
    std::u32string shown;
    int marks = 0;
    for (char32_t c : ToUtf32(name.substr(0, 1000))) {
        if (c == '\n' || c == '\t') c = ' ';
        marks = IsMark(c) ? marks + 1 : 0;
        if (isUnseen(c) || marks > mostMarks) continue;
        if (shown.size() == longest) {
            shown.back() = U'…';
            break;
        }
        shown += c;
    }
    return ToUtf8(shown);
}
}
