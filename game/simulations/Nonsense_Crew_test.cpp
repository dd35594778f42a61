// What a host claims about its guests' bodies, hands and nights, and about what they look at
#include "engine/input/Input.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/testing/LyingHost.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/menus/GameMenu.h"
#include "game/menus/ShiftPlayerRow.h"
#include "game/player/Interactable.h"
#include "game/player/InteractionStation.h"
#include "game/player/Player.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/IWorldInfo.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

TEST_CASE("Escape leads to the menu, even if the host puts a guest back into a seat in every frame" *
          doctest::test_suite("nonsense")) {
    PlayerCrew crew(2);
    PlayingMember& guest = crew[1];
    crew.RunUntil([&] { return guest.InWorld(); }, 60);
    crew.Run(1); // until the loading screen is gone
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

TEST_CASE("a guest's hands know their pockets, however many its host claims" *
          doctest::test_suite("nonsense")) {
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

// What objects show players who look at them, aim at them, or hold them
static size_t LettersOf(GameObject& object, PlayerItemHolder& hands) {
    std::vector<ItemAttribute> attributes;
    std::string text;
    for (auto* info : object.GetAllInChildren<IWorldInfo>(true)) {
        text += info->GetInfoTitle();
        info->GetInfoAttributes(attributes);
    }
    for (auto* thing : object.GetAllInChildren<Interactable>(true))
        if (thing->CanInteract(hands)) text += thing->PromptKey();
    if (auto* item = object.Get<HeldItem>()) {
        std::vector<std::string> prompts;
        item->GetItemAttributes(attributes);
        item->GetActionPrompts(prompts);
        for (const std::string& prompt : prompts) text += prompt;
    }
    for (const ItemAttribute& attribute : attributes) text += attribute.valueText;
    return text.size();
}

TEST_CASE("a guest can look at anything, whatever numbers its host makes up for it" *
          doctest::test_suite("nonsense")) {
    PlayerCrew crew(2);
    PlayingMember& guest = crew[1];
    crew.RunUntil([&] { return guest.InWorld(); }, 60);
    crew.Host().Do(&SpawnOneOfEach);
    crew.Run(0.3);
    size_t most = 0;
    const std::pair<int, float> numbers[] = {
        {INT32_MAX, 1e15f}, {INT32_MIN, -1e15f}, {-1, -1}, {0, 1e-15f}, {1, 0}};
    for (auto [whole, real] : numbers)
        guest.Do([&] {
            std::vector<Ref<NetworkComponent>> told;
            for (const auto& [id, identity] : NetworkClient::Spawned())
                if (!identity->gameObject.Get<Player>())
                    told.insert(told.end(), identity->Components().begin(), identity->Components().end());
            for (const auto& component : told)
                if (component) LyingHost::TellNumber(*component, whole, real);
            PlayerItemHolder& hands = *Player::Local()->GetItemHolder();
            for (const auto& component : told)
                Peer::Current().Run("a look", nullptr, [&] {
                    if (component && component->Number() == 0)
                        most = std::max(most, LettersOf(component->gameObject, hands));
                });
        });
    CHECK(most > 100);
    CHECK(most < 10'000);
}

TEST_CASE("the night's results have no more rows than a crew has members" * doctest::test_suite("nonsense")) {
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
    CHECK(rows <= 5); // including the one that the others are copied from
}
