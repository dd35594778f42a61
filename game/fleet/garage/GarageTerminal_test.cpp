// The depot is for sale.
#include "game/fleet/garage/GarageTerminal.h"

#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiText.h"
#include "game/audio/AudioEffectController.h"
#include "game/economy/FinanceManager.h"
#include "game/economy/LocalizedSyncedString.h"
#include "game/facility/BadgeReader.h"
#include "game/fleet/garage/GarageDoor.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

// Follows one buyer's balance in cents through the whole life of a $10.00 terminal: 2000 at the
// start, 500 after a debit, 1100 after a payout, 100 after the purchase, and 2100 after the last
// payout.
TEST_CASE("a badge left in the reader buys the depot, one that is pulled doesn't") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    // Each peer has its own terminal object, so the search runs inside Do, on the peer that was
    // asked for.
    auto terminalOf = [](PlayingMember& member) -> GarageTerminal& {
        return member.Do([]() -> GarageTerminal& {
            for (auto* terminal : GameObject::FindAll<GarageTerminal>())
                if (terminal->TerminalId() == "depot") return *terminal;
            throw std::runtime_error("no depot");
        });
    };
    GarageTerminal& terminal = terminalOf(host);
    auto& reader = *host.Do([&] { return terminal.gameObject.GetInChildren<BadgeReader>(); });
    auto isOpen = [&] {
        return host.Do([] {
            for (auto* door : GameObject::FindAll<GarageDoor>())
                if (door->DoorId() == "depot") return door->IsOpen();
            // A missing door counts as closed, so the checks for a closed door prove little alone.
            // The later check that it is open shows that it was found.
            return false;
        });
    };
    // Reads the guest's screen rather than the host's, so these checks also cover what reaches a
    // client.
    auto shown = [&](const char* part) -> std::string {
        return guest.Do([&]() -> std::string {
            return *terminalOf(guest)
                        .transform.FindChild("Screen/Picture")
                        ->FindChild(part)
                        ->gameObject.Get<UiText>()
                        ->text;
        });
    };
    auto badge = [&](bool in) {
        host.Do([&] { in ? reader.ServerInsertBadge(*host.Body(1), 0) : reader.ServerRemoveBadge(true); });
    };
    crew.Run(0.5);
    CHECK(shown("Cost") == "$10.00");
    CHECK_FALSE(isOpen());

    badge(true);
    crew.Run(2.3); // half a second to read it, two to pay
    badge(false);
    crew.Run(1);
    CHECK_FALSE(terminal.IsUnlocked());
    // Pulling the badge out 0.2 seconds early must cost nothing, not even a part of the price.
    CHECK(guest.Player()->balanceCents == 2000);

    // Leaves 2000 - 1500 = 500 cents, half the price.
    host.Do([&] { FinanceManager::Debit(guest.Player()->steamId, 1500, "", "Reason_Shop_Purchase"); });
    badge(true);
    crew.Run(3);
    CHECK(shown("Status") == "Not enough money");

    std::string entry; // in the buyer's account
    guest.Do([&] {
        FinanceManager::OnTransaction().AddStatic(&entry, [&](int, const std::string& reason, bool) {
            entry = LocalizedSyncedString::Localize(reason);
        });
    });
    // The badge is still in the reader. With 500 + 600 = 1100 cents, the terminal must try again
    // without a new insertion.
    host.Do([&] { FinanceManager::Credit(guest.Player()->steamId, 600, "", "Reason_Deposit_Payout"); });
    crew.Run(2.8);
    CHECK(entry == "Depot");
    CHECK(terminal.IsUnlocked());
    CHECK(terminalOf(guest).IsUnlocked());
    CHECK(isOpen());
    CHECK(guest.Player()->balanceCents == 100);
    CHECK(shown("Cost") == "");
    // The badge stays in after the purchase, so a terminal that went on charging would show up
    // here.
    crew.Run(3); // and nothing more
    CHECK(guest.Player()->balanceCents == 100);

    // A save in which it was locked locks it again.
    host.Do([&] { terminal.LoadSaveData({"depot", false}); });
    crew.Run(0.5);
    CHECK_FALSE(isOpen());
    CHECK(shown("Cost") == "$10.00");
    // Three places to the left of, in front of and to the right of the same point, which the guest
    // looks at each time.
    for (float x : {-14.0f, -12.6f, -11.0f}) { // nothing is between the buyer and the door
        guest.Stand({x, 0, 15}, {-12.6f, 1.6f, 18});
        crew.Run(0.1);
        CHECK_FALSE(guest.Do([] {
            for (auto* door : GameObject::FindAll<GarageDoor>())
                if (door->DoorId() == "depot")
                    return door->gameObject.GetInChildren<AudioEffectController>()->IsOccluded();
            // Here a missing door counts as occluded, so that the check fails instead of passing
            // unnoticed.
            return true;
        }));
    }

    // That also cancels a purchase in progress.
    badge(false);
    // With 100 + 2000 = 2100 cents, lack of money can't be the reason why the terminal stays
    // locked below.
    host.Do([&] { FinanceManager::Credit(guest.Player()->steamId, 2000, "", "Reason_Deposit_Payout"); });
    crew.Run(1);
    badge(true);
    // Half a second of reading and about one of the two seconds of paying, so the load comes in
    // the middle of the purchase.
    crew.Run(1.5);
    host.Do([&] {
        NetworkServer::BeginReload();
        terminal.LoadSaveData({"depot", false});
    });
    // Longer than the payment had left, so a purchase that survived the load would have gone
    // through by now.
    crew.Run(3);
    CHECK_FALSE(terminal.IsUnlocked());
    CHECK(guest.Player()->balanceCents == 2100);
}
