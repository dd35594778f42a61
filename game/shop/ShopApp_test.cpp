// Buying things at the shop's computer. With EGGSHIFT_PICTURES=FOLDER pictures stay there.
#include "game/shop/ShopApp.h"

#include "game/computer/testing/Desk.h"
#include "game/economy/FinanceManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/TakePicture.h"
#include "game/tools/Pickaxe.h"

#include <doctest/doctest.h>

TEST_CASE("a player sits down, buys a pickaxe, and it drops from the dispenser") {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    Desk desk(crew, "item-shop");
    host.Do([&] { FinanceManager::Credit(guest.Player()->steamId, 10000, "", "Reason_Deposit_Payout"); });
    desk.SignIn(guest);
    desk.SitDown(guest);
    crew.Run(1.5);
    TakePicture(crew, guest, "shop");
    auto pickaxes = [&] { return guest.Do([] { return GameObject::FindAll<Pickaxe>().size(); }); };
    size_t before = pickaxes();
    desk.Click(guest, "AddToCart");
    desk.Click(guest, "Next");
    crew.Run(0.5);
    TakePicture(crew, guest, "shop-next");
    desk.Click(guest, "ViewCart");
    crew.Run(1);
    TakePicture(crew, guest, "cart");
    desk.Click(guest, "Pay");
    crew.Run(1);
    TakePicture(crew, guest, "bought");
    CHECK(guest.Player()->balanceCents == 12000 - 1999 - 500 - 160);
    crew.Run(2);
    CHECK(pickaxes() == before + 1);
    desk.Click(guest, "Ok");
    crew.Run(1);
}
