// Buying pills. With EGGSHIFT_PICTURES=FOLDER, a picture is saved there.
#include "game/machines/PillVendingMachine.h"

#include "engine/objects/GameObject.h"
#include "engine/render/MeshRenderer.h"
#include "engine/ui/canvas/UiText.h"
#include "game/economy/FinanceManager.h"
#include "game/facility/BadgeReader.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/testing/TakePicture.h"
#include "game/tools/Pill.h"
#include "game/tools/PillVisual.h"

#include <doctest/doctest.h>

// The host runs the sale, while shelf, status and pill are read from the guest's world. The checks
// therefore cover the synced values too, over a connection with delay and loss.
TEST_CASE("each badge buys one pill, which looks like the one that leaves the shelf") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    PlayingMember& guest = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    crew.Run(1);
    auto machineOf = [](PlayingMember& member) -> PillVendingMachine& {
        return member.Do([]() -> PillVendingMachine& { return *GameObject::Find<PillVendingMachine>(); });
    };
    auto& reader =
        host.Do([&]() -> BadgeReader& { return *machineOf(host).gameObject.GetInChildren<BadgeReader>(); });
    auto shelf = [&](const char* pill) {
        return guest.Do([&] { return &machineOf(guest).transform.FindChild(pill)->gameObject; });
    };
    auto status = [&]() -> std::string {
        return guest.Do([&]() -> std::string {
            return machineOf(guest).transform.FindChild("Status")->gameObject.Get<UiText>()->text->c_str();
        });
    };
    // Removing the badge is part of the visit, as the machine serves the same player again only
    // after that. The body is the guest's as the host knows it, so the guest pays.
    auto visit = [&] {
        host.Do([&] { reader.ServerInsertBadge(*host.Body(1), 0); });
        crew.Run(1);
        host.Do([&] { reader.ServerRemoveBadge(true); });
        crew.Run(0.5);
    };
    CHECK(status() == "One pill: $20.00. Insert your badge");
    // Kept from before the sale, to compare with the pill that comes out.
    auto mesh = shelf("Shelf/Pill1")->Get<MeshRenderer>()->mesh;

    visit();
    // One pill costs 2000 and leaves 0, so the guest began with exactly enough for one.
    CHECK(guest.Player()->balanceCents == 0);
    CHECK_FALSE(shelf("Shelf/Pill1")->IsActiveSelf());
    CHECK(shelf("Shelf/Pill2")->IsActiveSelf());
    // A visit ends 1.5 seconds after the badge goes in, within the default 2.5 of the dispensing
    // text.
    CHECK(status() == "Side effects may follow");
    Pill* pill = guest.Do([] { return GameObject::Find<Pill>(); });
    REQUIRE(pill);
    CHECK(guest.Do([&] {
        return pill->gameObject.GetInChildren<PillVisual>()->gameObject.Get<MeshRenderer>()->mesh;
    }) == mesh);

    const Transform& machine = machineOf(guest).transform;
    TakePicture(crew, guest, "pills", machine.ToWorldPoint({-0.5f, 1.7f, 2.6f}),
                machine.ToWorldPoint({0, 1.1f, 0.4f}));

    // Players who reach for the tray find the pill, even when aiming slightly past it, and don't pay again.
    guest.Stand(machine.ToWorldPoint({-0.2f, 0, 1.8f}), machine.ToWorldPoint({-0.15f, 0.7f, 0.8f}));
    crew.Run(1);
    guest.Tap(Key::E);
    crew.Run(1);
    CHECK(guest.Do([&] { return guest.Body()->GetItemHolder()->CurrentItem(); }) == pill);

    // Without money nothing comes out; with money, the next one does.
    visit();
    // The refusal lasts 3 seconds by default, so it is still up when the visit ends.
    CHECK(status() == "Too expensive for you");
    CHECK(shelf("Shelf/Pill2")->IsActiveSelf());
    host.Do([&] { FinanceManager::Credit(guest.Player()->steamId, 30000, "", "Reason_Deposit_Payout"); });
    for (int i = 0; i < 13; ++i) visit();
    // Of 13 visits 11 are charged, which with the first pill makes 12 sold. The 8000 left would
    // buy four more, so it was the stock that ran out, not the money.
    CHECK(guest.Player()->balanceCents == 30000 - 11 * 2000);
    // Long enough for temporary texts to end and the lasting one to return.
    crew.Run(4);
    CHECK(status() == "Sold out until morning");
    host.Do([] { PillVendingMachine::ServerRestockAll(); });
    crew.Run(0.5);
    CHECK(shelf("Shelf/Pill1")->IsActiveSelf());
}
