// Accounts stay with their owners, even if no platform vouches for the players.
#include "game/player/PlayerController.h"

#include "engine/data/Preferences.h"
#include "engine/objects/GameObject.h"
#include "game/economy/FinanceManager.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/player/GameManager.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

namespace {
constexpr uint64_t Ann = 9223372036854775900u, Thief = 9223372036854775800u;
constexpr int New = 2000, Rich = 123456; // cents

// Somebody joins with a key and claims an id: their own, unless they have copied another.
PlayingMember& Come(PlayerCrew& crew, uint64_t key, uint64_t id) {
    PlayingMember& guest = crew.Join();
    guest.BeKnownAs(key);
    guest.peer.GetPreferences().Set("LocalPlayerId", std::to_string(id));
    crew.RunUntil([&] { return guest.Player() && guest.Player()->balanceKnown.Get(); }, 60);
    crew.Run(0.5);
    return guest;
}
std::pair<uint64_t, int> AccountOf(PlayingMember& member) {
    return {member.Player()->steamId, member.Player()->balanceCents};
}
void Load(PlayerCrew& crew, const FinanceSaveData& world) {
    crew.Host().Do([&] { FinanceManager::Instance()->LoadSaveData(world); });
    crew.Run(0.5);
}
}

TEST_CASE("an account opens only for the player who has its key") {
    PlayerCrew crew(1);
    // From before there were keys. The first one that claims it is hers.
    const FinanceSaveData oldWorld{.accounts = {{.steamId = Ann, .balance = Rich}}};
    Load(crew, oldWorld);
    PlayingMember& ann = Come(crew, Ann, Ann);
    CHECK(AccountOf(ann) == std::pair(Ann, Rich));

    PlayingMember& thief = Come(crew, Thief, Ann);
    const auto own = AccountOf(thief);
    CHECK(own.first > Ann + 8);
    CHECK(own.second == New);
    PlayingMember& secondWindow = Come(crew, Ann, Ann);
    CHECK(AccountOf(secondWindow) == std::pair(Ann + 1, New));

    // While she is away, and after the host went back to a night before she had a key.
    crew.Leave(ann);
    crew.Leave(crew[1]);
    Load(crew, oldWorld);
    CHECK(AccountOf(secondWindow) == std::pair(Ann + 1, New));
    crew.Leave(secondWindow);
    CHECK(AccountOf(Come(crew, Thief, Ann)) == own);
    crew.Leave(crew[1]);
    CHECK(AccountOf(Come(crew, Thief, Ann + 1)) == own);
    CHECK(AccountOf(Come(crew, Ann, Ann)) == std::pair(Ann, Rich));
}

TEST_CASE("a loaded world's account stays closed to a player who claimed its id earlier") {
    PlayerCrew crew(1);
    PlayingMember& thief = Come(crew, Thief, Ann);
    CHECK(AccountOf(thief) == std::pair(Ann, New)); // nobody knows her here
    Load(crew, {.accounts = {{.steamId = Ann, .balance = Rich, .key = "hers"}}});
    CHECK(thief.Player()->steamId != Ann);
    CHECK(thief.Player()->balanceCents == New);
}

TEST_CASE("a proof for one connection is worthless on another") {
    PlayerCrew crew(2);
    PlayingMember& liar = crew.Join();
    liar.Do([&] { MyNetworkManager::Instance()->transport = &crew[1].transport; }); // the one it claims
    crew.RunUntil([&] { return crew.Host().Logged("player 2 can't prove their identity, and has to go"); },
                  60);
    crew.RunUntil([&] { return !liar.Error().empty(); }, 10);
    CHECK(crew.Host().Do([] { return GameManager::PlayerCount(); }) == 2);
}

TEST_CASE("a new name counts at once, and of a hundred more only the last, after a while") {
    PlayerCrew crew(2);
    PlayingMember& guest = crew[1];
    auto take = [&](const std::string& name) {
        guest.Do([&] { guest.Player()->Send<&PlayerController::CmdSetPlayerName>(name); });
        crew.Frame();
    };
    int names = 0;
    PlayerController* seen = crew.Host().Do([&] { return GameManager::GetAllPlayerControllers()[1]; });
    seen->SteamNameChanged.Add(seen, [&] { ++names; });
    crew.Run(6);
    take("Ann");
    crew.Run(0.1);
    CHECK(seen->steamName == "Ann");
    for (int i = 0; i < 100; ++i) take(fmt::format("Ann {}", i));
    crew.Run(6);
    CHECK(seen->steamName == "Ann 99");
    CHECK(names == 2);
}
