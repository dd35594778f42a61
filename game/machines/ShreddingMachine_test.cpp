// Feeding the shredder. With EGGSHIFT_PICTURES=FOLDER, a picture is saved there.
#include "game/machines/ShreddingMachine.h"

#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/render/MeshRenderer.h"
#include "game/deposits/FreedDeposit.h"
#include "game/economy/FinanceManager.h"
#include "game/economy/ResourcePricing.h"
#include "game/facility/BadgeReader.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/TakePicture.h"

#include <doctest/doctest.h>

// Follows one lump from the drop to the payout, then offers one that must be refused. The waits
// are tied to the spin-up time that starts with the badge, so changing that time in the template
// can break the checks.
TEST_CASE("the shredder pays today's price, and destroys what it takes") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    auto& machine = host.Do([]() -> ShreddingMachine& { return *GameObject::Find<ShreddingMachine>(); });
    auto& reader =
        host.Do([&]() -> BadgeReader& { return *machine.gameObject.GetInChildren<BadgeReader>(); });
    // Makes a lump above the machine's entrance as the host. Its parts and data are in place
    // before it is spawned, and it is activated afterwards.
    auto drop = [&](int scrapValue) {
        return host.Do([&]() -> Ref<FreedDeposit> {
            GameObject& object = GameObject::Create("lump");
            object.transform.SetPosition(machine.transform.ToWorldPoint({0.1f, 1.1f, 1}));
            object.Add<BoxCollider>().SetBox({}, {0.25f, 0.25f, 0.25f});
            object.Add<MeshRenderer>().mesh =
                LoadAsset(Json::Parse(R"({"ball": 0.15, "sides": 8, "color": "mustard"})"),
                          static_cast<const Mesh*>(nullptr));
            object.Add<Rigidbody>();
            auto& lump = object.Add<FreedDeposit>();
            lump.SetData(-1, {}, 2, ResourceType::EggGold);
            lump.scrapValue = scrapValue;
            lump.shredColors = {{0.9f, 0.7f, 0.1f}};
            object.Add<NetworkIdentity>();
            NetworkServer::Spawn(object);
            lump.Activate(0);
            return lump;
        });
    };
    int shredded = 0;
    host.Do([&] {
        ShreddingMachine::ServerItemShredded().AddStatic(&shredded, [&](HeldItem& item, uint64_t seller) {
            // Adds 1 only if both the price and the seller match, so the final count of 1 also
            // proves that the event came with the right values.
            shredded += item.ScrapValue() == 4500 && seller == host.Player()->steamId;
        });
        ResourcePricing::Set(ResourceType::EggGold, 1.5f);
    });

    // The lump has no scrap value of its own, so the 4500 expected below has to come from its
    // amount, its type and the price set above.
    Ref<FreedDeposit> lump = drop(0);
    crew.Run(1);
    host.Do([&] { reader.ServerInsertBadge(*host.Body(), 0); });
    crew.Run(0.9);
    CHECK_FALSE(lump->PickupLocked); // the rollers are still spinning up
    // Now 2.3 seconds after the badge, past the spin-up.
    crew.Run(1.4);
    CHECK(lump->PickupLocked);
    crew.Run(0.5);
    TakePicture(crew, host, "shredder", machine.transform.ToWorldPoint({-0.9f, 1.8f, 3}),
                machine.transform.ToWorldPoint({0.1f, 1.25f, 0.5f}));
    crew.Run(2);
    // The reference turns false once the object is destroyed.
    CHECK_FALSE(lump);
    CHECK(shredded == 1);
    CHECK(host.Player()->balanceCents == 2000 + 4500);

    lump = drop(-1); // the story needs it
    // Longer than the first lump needed to be seized, with the badge still in, so time can't be
    // why this one is left alone.
    crew.Run(4);
    CHECK(lump);
    CHECK_FALSE(lump->PickupLocked);
}
