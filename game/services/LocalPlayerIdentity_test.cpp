#include "game/services/LocalPlayerIdentity.h"

#include "engine/data/Preferences.h"
#include "engine/objects/Peer.h"
#include "engine/services/PlayersPlatform.h"
#include "game/services/SteamManager.h"

#include <doctest/doctest.h>

TEST_CASE("a player's id is that of Steam, else the one that this machine keeps") {
    struct : PlayersPlatform {
        uint64_t User() const override { return 76561198000000001; }
        std::string UserName() const override { return "Ada"; }
    } steam;
    struct {
        const char* stored;
        bool hasSteam;
        uint64_t id; // 0: a new one
    } cases[] = {{"9223372036854775809", false, 9223372036854775809u},
                 {"9223372036854775809", true, 76561198000000001},
                 {"0", false, 0},
                 {"egg", false, 0}};
    for (auto& [stored, hasSteam, id] : cases) {
        Peer peer({});
        Peer::Scope scope(peer);
        peer.GetPreferences().Set("LocalPlayerId", stored);
        if (hasSteam) SteamManager::SetPlatform(&steam);
        uint64_t given = LocalPlayerIdentity::GetId();
        CHECK(LocalPlayerIdentity::GetId() == given);
        CHECK(LocalPlayerIdentity::GetName() == (hasSteam ? "Ada" : ""));
        if (id != 0) CHECK(given == id);
        if (id == 0) CHECK(int64_t(given) < 0); // the top bit is set
        CHECK(*peer.GetPreferences().Find("LocalPlayerId") == (id != 0 ? stored : std::to_string(given)));
    }
}
