// What a host says of its guests' bodies, hands and nights.
#include "engine/input/Input.h"
#include "engine/net/testing/LyingHost.h"
#include "engine/objects/GameObject.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/items/NetworkItemSync.h"
#include "game/items/PlayerItemHolder.h"
#include "game/menus/GameMenu.h"
#include "game/menus/ShiftPlayerRow.h"
#include "game/player/InteractionStation.h"
#include "game/player/Player.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

TEST_CASE("Escape leads to the menu, though the host puts a guest back into a seat in every frame") {
    PlayerCrew crew(2);
    PlayingMember& guest = crew[1];
    crew.RunUntil([&] { return guest.InWorld(); }, 60);
    crew.Run(1); // until the loading screen has gone
    auto run = [&](int frames) {
        for (; frames > 0; --frames) {
            guest.Do([] {
                auto& seat = *GameObject::Find<InteractionStation>();
                uint32_t player = Player::Local()->NetId();
                LyingHost::Call(seat, "RpcPlayerExited", player);
                LyingHost::Call(seat, "RpcPlayerEntered", player);
            });
            crew.Frame();
        }
    };
    run(10);
    CHECK(guest.Do([] { return Player::Local()->CurrentStation() != nullptr; }));
    guest.Tap(Key::Escape);
    run(20);
    guest.Tap(Key::Escape);
    run(20);
    CHECK(guest.Do(&GameMenu::IsOpen));
}

TEST_CASE("a guest's hands know their pockets, however many its host gives them") {
    PlayerCrew crew(2);
    PlayingMember& guest = crew[1];
    crew.RunUntil([&] { return guest.InWorld(); }, 60);
    constexpr int SlotCount = 6; // the field
    for (uint8_t count : {0, 255}) {
        guest.Do([&] {
            auto& hands = *Player::Local()->GetItemHolder();
            LyingHost::Tell(*Player::Local()->gameObject.Get<NetworkItemSync>(), SlotCount, count);
            CHECK(hands.UnlockedSlots() >= 2);
            CHECK(hands.UnlockedSlots() <= 4);
            hands.UpdateHolder({}, {}, {.scroll = 1});
        });
        crew.Run(0.3);
    }
}

TEST_CASE("the night's results have no more rows than a crew has members") {
    PlayerCrew crew(2);
    PlayingMember& guest = crew[1];
    crew.RunUntil([&] { return guest.InWorld(); }, 60);
    guest.Do([] {
        std::string players = "{}";
        for (int i = 0; i < 10'000; ++i) players += ",{}";
        auto& shifts = *ShiftSummaryManager::Instance();
        constexpr int SummaryJson = 0, Presented = 1;
        LyingHost::Tell(shifts, SummaryJson, "{\"players\": [" + players + "]}");
        LyingHost::Tell(shifts, Presented, true);
    });
    crew.Run(0.2);
    size_t rows = guest.Do([] { return GameObject::FindAll<ShiftPlayerRow>(true).size(); });
    CHECK(rows >= 4);
    CHECK(rows <= 5); // with the one that others are made from
}
