// Carts as crews use them. EGGSHIFT_PICTURES=FOLDER saves pictures there.
#include "game/fleet/carts/GolfCart.h"

#include "engine/audio/Audio.h"
#include "engine/audio/AudioSource.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Rigidbody.h"
#include "engine/render/Camera.h"
#include "engine/ui/canvas/UiText.h"
#include "game/audio/AudioEffectController.h"
#include "game/economy/FinanceManager.h"
#include "game/facility/BadgeReader.h"
#include "game/facility/testing/Doors.h"
#include "game/fleet/carts/CartCargoBed.h"
#include "game/fleet/carts/CartFleetManager.h"
#include "game/fleet/carts/testing/Chauffeur.h"
#include "game/fleet/garage/GarageTerminal.h"
#include "game/hud/WorldInfoPanel.h"
#include "game/notices/testing/Told.h"
#include "game/pickups/RobotCargo.h"
#include "game/player/InteractionStation.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/body/PlayerCharacterModel.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/player/testing/TakePicture.h"
#include "game/save/SavePart.h"
#include "game/settings/DebugConsole.h"
#include "game/tools/Bucket.h"
#include "game/tools/Dynamite.h"
#include "game/tools/Shovel.h"

#include <doctest/doctest.h>

namespace {
GolfCart& CartOf(PlayingMember& member, const char* id = "cart_1") {
    return member.Do([&]() -> GolfCart& { return *GolfCart::Find(id); });
}
GarageTerminal& TerminalOf(PlayingMember& member, const char* id = "cart_1") {
    return member.Do([&]() -> GarageTerminal& {
        for (auto* terminal : GameObject::FindAll<GarageTerminal>())
            if (terminal->TerminalId() == id) return *terminal;
        throw std::runtime_error("no such terminal");
    });
}

// Walks up to a seat and uses it, from the near side or over the seat beside it. False if the player is still on foot.
bool GetIn(PlayerCrew& crew, PlayingMember& member, const char* seat, bool fromAcross = false) {
    const Transform& place = *CartOf(member).transform.FindChild("Model")->FindChild(seat);
    float away = place.LocalPosition().x < 0 ? -0.9f : 0.9f;
    if (fromAcross) away *= -1.6f;
    member.Stand(place.ToWorldPoint({away, -0.82f, 0.1f}), place.ToWorldPoint({0, fromAcross ? 0 : 0.2f, 0}));
    crew.Run(0.6);
    member.Tap(Key::E);
    crew.Run(0.8);
    return member.Body()->CurrentStation() != nullptr;
}
}

TEST_CASE("friends and buckets stay on a cart that races into the hall, even as seen over bad lines" *
          doctest::test_suite("drive")) {
    PlayerCrew crew(1);
    for (int i = 0; i < 3; ++i) crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return crew[1].InWorld() && crew[2].InWorld() && crew[3].InWorld(); }, 60);
    PlayingMember &host = crew.Host(), &driver = crew[1], &rider = crew[3];
    for (size_t i = 0; i < crew.Size(); ++i) crew[i].Do(&TakeDoorsOut);
    GolfCart& cart = CartOf(host);

    CHECK_FALSE(GetIn(crew, driver, "DriverSeat")); // nobody has paid
    CHECK(LastTip(driver) == "Tip_CartForSale");
    host.Do([&] { TerminalOf(host).ServerForceUnlock(); });
    crew.Run(0.3);
    CHECK(GetIn(crew, driver, "DriverSeat"));
    CHECK(GetIn(crew, host, "Passenger1"));
    CHECK(GetIn(crew, crew[2], "Passenger2"));

    // Two buckets fall into the bed, and the last one finds a place on the bonnet.
    std::vector<Bucket*> buckets = host.Do([] { return GameObject::FindAll<Bucket>(); });
    const Transform& bed = *cart.transform.FindChild("Model/Bed");
    host.Do([&] {
        for (size_t i : {0, 1})
            buckets[i]->ServerRecoverTo(bed.ToWorldPoint({i == 0 ? -0.3f : 0.3f, 0.5f, 0}), {});
    });
    rider.Stand(cart.transform.ToWorldPoint({0, 1.1f, -1.16f}), cart.transform.ToWorldPoint({0, 1.6f, -9}));
    crew.Run(1);
    CHECK(cart.Beds()[0]->OccupiedCount() == 2);

    // Wherever a peer sees the cart, it must see the riders and the cargo there too.
    float farthestRider = 0, farthestBucket = 0, farthestStander = 0, lowest = 10, fastest = 0;
    int muffled = 0;
    auto look = [&] {
        for (PlayingMember* ears : {&host, &driver})
            ears->Do([&] {
                for (auto* sound : CartOf(*ears).gameObject.GetAllInChildren<AudioEffectController>())
                    muffled += sound->IsOccluded();
            });
        for (size_t i = 0; i < crew.Size(); ++i)
            crew[i].Do([&] {
                const GolfCart& seen = *GolfCart::Find("cart_1");
                std::vector<InteractionStation*> seats{seen.DriverSeat()};
                for (auto& seat : seen.PassengerSeats()) seats.push_back(seat.Get());
                for (InteractionStation* seat : seats)
                    if (Player* player = seat->Occupant())
                        farthestRider = Max(farthestRider, Distance(player->transform.Position(),
                                                                    seat->SeatPoint()->Position()));
                for (size_t slot : {0, 1}) {
                    NetworkIdentity* item = NetworkClient::Find(seen.Beds()[0]->ItemAt(slot));
                    const Transform* place =
                        seen.transform.FindChild(slot == 0 ? "Model/Bed/Slot1" : "Model/Bed/Slot2");
                    farthestBucket = Max(farthestBucket,
                                         item ? Distance(item->transform.Position(), place->Position()) : 9);
                }
            });
        fastest = Max(fastest, host.Do([&] { return cart.Body()->Velocity().Length(); }));
        for (PlayingMember* member : {&host, &driver}) {
            NetworkIdentity& body =
                member->Do([&]() -> NetworkIdentity& { return *NetworkClient::Find(rider.Body()->NetId()); });
            Vector3 place = CartOf(*member).transform.ToLocalPoint(body.transform.Position());
            farthestStander = Max(farthestStander, Distance(place, {0, 1.06f, -1.16f}));
        }
        lowest = Min(lowest, CartOf(rider).transform.ToLocalPoint(rider.Body()->transform.Position()).y);
    };
    struct Leg {
        Vector3 place;
        float speed;
    };
    Chauffeur chauffeur(driver, CartOf(driver));
    for (auto [place, speed] : {Leg{{-22, 0, -3}, 3},
                                {{-20, 0, -0.6f}, 3},
                                {{-17, 0, 0}, 3},
                                {{-9, -1.4f, 0}, 8},
                                {{-7.5f, -1.5f, 5}, 5}})
        crew.RunUntil([&, place = place, speed = speed] { return look(), chauffeur.DriveTo(place, speed); },
                      30);
    chauffeur.LetGo();
    crew.Run(3);
    look();
    CHECK(fastest > 5);
    CHECK(farthestRider < 0.05f);
    CHECK(farthestBucket < 0.05f);
    CHECK(farthestStander < 0.5f);
    CHECK(lowest > 0.8f); // the one on the bonnet never fell through it
    CHECK(muffled == 0);
    for (size_t i = 1; i < crew.Size(); ++i)
        CHECK(Distance(CartOf(crew[i]).transform.Position(), cart.transform.Position()) < 0.05f);
    TakePicture(crew, host, "cart-side", cart.transform.ToWorldPoint({-3.6f, 1.6f, -1}),
                cart.transform.ToWorldPoint({0, 0.9f, 0}));
    TakePicture(crew, host, "cart-front", cart.transform.ToWorldPoint({2, 1.9f, -3.8f}),
                cart.transform.ToWorldPoint({0, 0.9f, 0}));
    TakePicture(crew, driver, "cart-driver");

    // When the driver's program dies, the cart rolls to a stop.
    driver.Hold(Key::S);
    crew.Run(1);
    CHECK(cart.Body()->Velocity().Length() > 2);
    crew.Drop(driver);
    crew.Run(5);
    CHECK(cart.Body()->Velocity().Length() < 0.5f);
}

TEST_CASE("what has slid under a cart can be taken, even before anybody can drive that away") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.Run(0.3);
    const Transform& cart = CartOf(host).transform;
    HeldItem& chisel = *host.Do([] { return FindItem("kit-chisel-1"); });
    auto isTaken = [&](float across) {
        host.Do([&] { chisel.ServerRecoverTo(cart.ToWorldPoint({across, 0.1f, 0}), {}); });
        crew.Run(0.5);
        host.Stand(cart.ToWorldPoint({1.1f, 0, 0}), host.Do([&] { return chisel.transform.Position(); }));
        crew.Run(0.7);
        host.Tap(Key::E);
        crew.Run(0.3);
        return bool(chisel.holder);
    };
    CHECK_FALSE(isTaken(-0.7f)); // on the far side
    CHECK(isTaken(0.1f));
}

TEST_CASE("a player gets the seat they look at, even over the one beside it, and stays there") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    host.Do([&] { TerminalOf(host).ServerForceUnlock(); });
    crew.Run(0.3);
    REQUIRE(GetIn(crew, host, "DriverSeat", true));
    CHECK(host.Do([&] { return host.Body()->CurrentStation() == CartOf(host).DriverSeat(); }));

    // When something throws the cart back, it doesn't run over its driver, who is a frame behind.
    host.Do(&TakeDoorsOut);
    GolfCart& cart = CartOf(host);
    host.Do([&] { cart.ServerTeleportTo({-14, 0.1f, 0}, Quaternion::Euler(0, -90, 0)); });
    crew.Run(1);
    crew.frameSeconds = 0.2;
    for (int i = 0; i < 4; ++i) {
        host.Do([&] { cart.Body()->SetVelocity(-cart.Forward() * 8); });
        crew.Frame();
    }
    CHECK_FALSE(host.Body()->IsRagdolled());
}

TEST_CASE("a cart's engine goes on after a pause") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    host.Do([&] { TerminalOf(host).ServerForceUnlock(); });
    crew.Run(0.3);
    REQUIRE(GetIn(crew, host, "DriverSeat"));
    auto hasRun = [&] { // seconds of its sound
        return host.Do([] {
            for (const AudioSource* source : GameObject::FindAll<AudioSource>())
                if (source->clip && source->clip->name == "Engine") return source->ClipTime();
            return 0.0f;
        });
    };
    crew.Run(1);
    float before = hasRun();
    CHECK(before > 0.5f);
    host.Do([] { Audio::SetPaused(true); });
    crew.Run(0.3);
    host.Do([] { Audio::SetPaused(false); });
    crew.Run(0.1);
    CHECK(hasRun() > before);
}

TEST_CASE("a cart is paid for, upgraded with its cargo on, called home, and found again in a saved world") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    GarageTerminal& terminal = TerminalOf(host);
    auto& reader = *host.Do([&] { return terminal.gameObject.GetInChildren<BadgeReader>(); });
    auto insert = [&] { host.Do([&] { reader.ServerInsertBadge(*host.Body(1), 0); }); };
    auto badge = [&](double seconds) {
        insert();
        crew.Run(seconds);
        host.Do([&] { reader.ServerRemoveBadge(true); });
        crew.Run(0.3);
    };
    auto earn = [&](int cents) {
        host.Do([&] { FinanceManager::Credit(guest.Player()->steamId, cents, "", "Reason_Deposit_Payout"); });
    };
    auto shown = [&](const char* part) -> std::string {
        const Transform& screen = *TerminalOf(guest).transform.FindChild("Screen/Picture");
        return guest.Do([&] { return *screen.FindChild(part)->gameObject.Get<UiText>()->text; });
    };
    // What the card beside the reader says to a player who could badge in.
    auto read = [&] {
        Vector3 place = guest.Do(
            [&] { return TerminalOf(guest).gameObject.GetInChildren<BadgeReader>()->transform.Position(); });
        guest.Stand({place.x - 1.6f, 0, place.z + 0.6f}, place);
        crew.Run(0.8);
        return guest.Do([] {
            std::string text;
            const auto* card = GameObject::Find<WorldInfoPanel>();
            if (card->canvasGroup->alpha > 0.5f)
                for (const UiText* line : card->gameObject.GetAllInChildren<UiText>()) text += *line->text;
            return text;
        });
    };
    crew.Run(0.3);
    CHECK(shown("Cost") == "$600.00");
    for (bool isTried : {false, true}) {
        if (isTried) insert();
        CHECK((read().find("Not enough money") != std::string::npos) == isTried);
        CHECK(read().find("$600.00") != std::string::npos);
    }
    host.Do([&] { reader.ServerRemoveBadge(true); });
    earn(60000 + 25000 - guest.Player()->balanceCents);
    badge(3);
    CHECK(terminal.IsUnlocked());
    CHECK(guest.Do([&] { return CartOf(guest).IsPurchased(); }));
    CHECK(shown("Status") == "Upgrade to level 2");
    CHECK(read().find("four buckets") != std::string::npos);
    CHECK(read().find("calls it back") == std::string::npos);

    // A bucket in the bed comes along.
    Bucket& bucket = *host.Do([] { return GameObject::Find<Bucket>(); });
    host.Do([&] {
        bucket.ServerRecoverTo(CartOf(host).Beds()[0]->transform.ToWorldPoint({0, 0.5f, 0}), {});
        CHECK_FALSE(RobotCargo::IsCarried(bucket));
    });
    crew.Run(1);
    CHECK(host.Do([&] { return RobotCargo::IsCarried(bucket); }));

    // The badge waits until everybody has got out.
    CHECK(GetIn(crew, host, "Passenger1"));
    insert();
    crew.Run(1);
    CHECK(shown("Status") == "Somebody is in it");
    host.Tap(Key::E);
    crew.Run(3);
    host.Do([&] { reader.ServerRemoveBadge(true); });
    crew.Run(0.3);
    CHECK(guest.Player()->balanceCents == 0);
    CHECK(shown("Status") == "Upgrade to level 3");
    CHECK(read().find("calls it back") != std::string::npos);
    for (PlayingMember* member : {&host, &guest}) {
        CHECK(member->Do([] { return GolfCart::All().size(); }) == 3);
        CHECK(CartOf(*member).Beds()[0]->SlotCount() == 4);
        CHECK(CartOf(*member).Beds()[0]->OccupiedCount() == 1);
    }
    GolfCart& cart = CartOf(host);
    Vector3 home = cart.transform.Position();
    CHECK(Distance(bucket.transform.Position(), home) < 2);

    // A shovel stands in its rack; a late joiner sees all of it.
    HeldItem& shovel = *host.Do([]() -> HeldItem* { return GameObject::Find<Shovel>(); });
    host.Do([&] { shovel.ServerRecoverTo(cart.Beds()[1]->transform.ToWorldPoint({0, 0.6f, 0}), {}); });
    crew.Run(1);
    PlayingMember& late = crew.Join();
    crew.RunUntil([&] { return late.InWorld(); }, 60);
    crew.Run(0.5);
    CHECK(late.Do([] { return GolfCart::All().size(); }) == 3);
    CHECK(CartOf(late).Beds()[1]->ItemAt(0) + CartOf(late).Beds()[1]->ItemAt(1) == shovel.NetId());
    CHECK_FALSE(late.Logged("Cart"));

    // Saves the cart out in the hall. A badge that can't buy anything calls it back, but not from a driver who is out
    // for a moment, and the saved world puts it out there again.
    Vector3 hall{-4, -1.5f, -9};
    host.Do([&] {
        cart.ServerTeleportTo(hall, {});
        for (CartCargoBed* bed : cart.Beds()) bed->ServerSnapCargoAfterTeleport();
    });
    crew.Run(0.5);
    CHECK(GetIn(crew, host, "DriverSeat"));
    insert();
    crew.Run(1);
    host.Tap(Key::E);
    crew.Run(1);
    CHECK(shown("Status") == "Not enough money");
    CHECK(Distance(CartOf(guest).transform.Position(), hall) < 0.1f);
    host.Do([&] { reader.ServerRemoveBadge(true); });
    crew.Run(0.3);
    std::string saved = host.Do([] { return SavePart::Of(SaveMember::vehicles)->Capture()(); });
    badge(1);
    CHECK(Distance(CartOf(guest).transform.Position(), home) < 0.1f);
    CHECK(Distance(bucket.transform.Position(), home) < 2);
    host.Do([&] {
        CartFleetManager::Instance()->ServerSwapTier(&cart, 1, true);
        Json json = Json::Parse(saved);
        reader.StartRoutine(SavePart::Of(SaveMember::vehicles)->Restore(&json, [](float) {}));
    });
    crew.Run(0.5);
    CHECK(Distance(CartOf(guest).transform.Position(), hall) < 0.1f);
    CHECK(CartOf(guest).Beds()[0]->SlotCount() == 4);
    CHECK(shown("Status") == "Upgrade to level 3");
    TakePicture(crew, host, "cart-second", {-6.5f, 0.6f, -6}, hall + Vector3{0, 0.8f, 0});
}

TEST_CASE(
    "a cart brings a friend on its bonnet out of the bay, and stays on the ramp whoever gets in and out") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    host.Do([&] { TerminalOf(host).ServerForceUnlock(); });
    GolfCart& cart = CartOf(host);
    guest.Stand(cart.transform.ToWorldPoint({0, 1.1f, -1.16f}), cart.transform.ToWorldPoint({0, 1.6f, -9}));
    crew.Run(1);
    for (double end = crew.Now() + 3; crew.Now() < end; crew.Frame())
        host.Do([&] { cart.Body()->SetVelocity(cart.Forward() * 2); });
    Vector3 stands = CartOf(guest).transform.ToLocalPoint(guest.Body()->transform.Position());
    CHECK(Distance(stands, {0, 1.06f, -1.16f}) < 0.05f);

    host.Do(&TakeDoorsOut);
    host.Do([] { DebugConsole::CheatsUnlocked() = true; }); // nobody has to go there
    for (float heading : {-90, 90, 0, 50}) {                // down, up and across
        CAPTURE(heading);
        host.Do([&] { cart.ServerTeleportTo({-13.5f, -0.4f, 0}, Quaternion::Euler(0, heading, 0)); });
        crew.Run(0.5);
        host.Do([&] { cart.Body()->SetVelocity({1, -0.2f, 0}); }); // its driver got out too early
        crew.Run(2);
        Vector3 parked = cart.transform.Position();
        CHECK(parked.x < -12);
        for (size_t seat : {0, 2}) {
            guest.Do([&] { CartOf(guest).PassengerSeats()[seat]->RequestEnter(*guest.Body()); });
            crew.Run(2);
            CHECK(cart.AnySeatOccupied());
            CHECK(Distance(cart.transform.Position(), parked) < 0.02f);
            guest.Tap(Key::E);
            crew.Run(2);
            CHECK_FALSE(cart.AnySeatOccupied());
            CHECK(Distance(cart.transform.Position(), parked) < 0.02f);
        }
    }
}

// Whether its tool bed takes dynamite, until the stick is lit
static bool TakesDynamite(PlayerCrew& crew, GolfCart& cart) {
    CartCargoBed& bed = *cart.Beds()[1];
    Dynamite& stick = crew.Host().Do([&]() -> Dynamite& {
        GameObject& item = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Dynamite"),
                                       bed.transform.ToWorldPoint({0, 0.6f, 0}), {});
        NetworkServer::Spawn(item);
        return *item.Get<Dynamite>();
    });
    crew.Run(1);
    bool lies = bed.OccupiedCount() == 1;
    crew.Host().Do([&] { stick.Ignite(0); });
    crew.Run(0.5);
    bool isOut = bed.OccupiedCount() == 0;
    crew.Host().Do([&] { Destroy(stick.gameObject); });
    return lies && isOut;
}

TEST_CASE("each better cart holds more and is faster") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    host.Do(&TakeDoorsOut);
    host.Do([&] { TerminalOf(host).ServerForceUnlock(); });
    crew.Run(0.3);
    int held = 0;
    float reached = 0;
    for (int tier = 1; tier <= 3; ++tier) {
        CAPTURE(tier);
        GolfCart& cart = *host.Do([&] {
            GolfCart* cart = &CartOf(host);
            return tier == 1 ? cart : CartFleetManager::Instance()->ServerSwapTier(cart, tier, true);
        });
        crew.Run(1);
        const Transform& bed = *cart.transform.FindChild("Model/Bed");
        std::vector<Bucket*> buckets;
        for (int i = 0; i < 8; ++i) { // one after the other
            buckets.push_back(host.Do([&] {
                GameObject& bucket = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Bucket"),
                                                 bed.ToWorldPoint({float(i % 3 - 1) * 0.3f, 0.6f, 0}), {});
                NetworkServer::Spawn(bucket);
                return bucket.Get<Bucket>();
            }));
            crew.Run(0.8);
        }
        int holds = cart.Beds()[0]->OccupiedCount();
        CHECK(size_t(holds) == cart.Beds()[0]->SlotCount());
        CHECK(holds > std::exchange(held, holds));
        if (tier == 2) CHECK(TakesDynamite(crew, cart));
        host.Do([&] {
            for (Bucket* bucket : buckets) Destroy(bucket->gameObject);
            cart.ServerTeleportTo({-30, 0, 1}, Quaternion::Euler(0, -90, 0)); // along the garage
        });
        crew.Run(0.5);
        REQUIRE(GetIn(crew, host, "DriverSeat"));
        host.Hold(Key::W);
        float fastest = 0;
        for (double end = crew.Now() + 4; cart.transform.Position().x < -21 && crew.Now() < end;) {
            crew.Frame();
            fastest = Max(fastest, cart.Body()->Velocity().Length());
        }
        host.Release(Key::W);
        CHECK(fastest > std::exchange(reached, fastest) * 1.05f);
        host.Tap(Key::E);
        crew.Run(1);
    }
}

TEST_CASE("wheels roll as far as the cart drives, even for guests with slow machines") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    crew.AwaitWorlds();
    host.Do([&] {
        TerminalOf(host).ServerForceUnlock();
        CartOf(host).ServerTeleportTo({-30, 0, 1}, Quaternion::Euler(0, -90, 0)); // along the garage
    });
    crew.Run(0.5);
    REQUIRE(GetIn(crew, guest, "DriverSeat"));
    crew.frameSeconds = 1.0 / 30;
    const Transform& wheel = *CartOf(guest).transform.FindChild("Model/RearLeftWheel");
    float driven = 0, rolled = 0;
    guest.Hold(Key::W);
    for (int i = 0; i < 60; ++i) {
        Vector3 place = wheel.Position();
        Quaternion turn = wheel.Rotation();
        crew.Frame();
        driven += Distance(place, wheel.Position());
        rolled += Angle(turn, wheel.Rotation()) * DegToRad * 0.24f;
    }
    guest.Release(Key::W);
    CHECK(driven > 2);
    CHECK(rolled == doctest::Approx(driven).epsilon(0.1));
}

TEST_CASE("in a crash, drivers keep their eyes in the seat and what they hold in their hands") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &driver = crew[1];
    for (PlayingMember* member : {&host, &driver}) member->Do(&TakeDoorsOut);
    host.Do([&] {
        TerminalOf(host).ServerForceUnlock();
        host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(GameObject::FindAll<Bucket>().back());
    });
    crew.Run(0.5);
    REQUIRE(GetIn(crew, driver, "DriverSeat"));
    REQUIRE(GetIn(crew, host, "Passenger2"));
    crew.Run(1.5);

    auto inCart = [&](PlayingMember& member, Vector3 place) {
        return CartOf(member).transform.ToLocalPoint(place);
    };
    auto eyes = [&] {
        return driver.Do([&] { return inCart(driver, Camera::PlayerView()->transform.Position()); });
    };
    auto bucket = [&] { // as the friend sees it
        return host.Do(
            [&] { return inCart(host, host.Body(1)->GetItemHolder()->CurrentItem()->transform.Position()); });
    };
    const Vector3 eyesAtRest = eyes(), bucketAtRest = bucket();
    float farthestEyes = 0, farthestBucket = 0, fastest = 0;
    bool isWhole = true; // the driver, as seen by the friend
    crew.frameSeconds = 0.08;
    for (int way = 0; way < 8; ++way) {
        Key key = way % 2 == 0 ? Key::W : Key::S;
        driver.Hold(key);
        for (double end = crew.Now() + 1.7; crew.Now() < end;) {
            crew.Frame();
            farthestEyes = Max(farthestEyes, Distance(eyes(), eyesAtRest));
            farthestBucket = Max(farthestBucket, Distance(bucket(), bucketAtRest));
            fastest = Max(fastest, CartOf(host).Body()->Velocity().Length());
            isWhole &= host.Do([&] { return host.Body(1)->GetCharacter()->GetModel()->ShowsChest(); });
        }
        driver.Release(key);
    }
    CHECK(fastest > 4);
    CHECK(farthestEyes < 0.2f);
    CHECK(farthestBucket < 0.3f);
    CHECK(isWhole);
}

TEST_CASE("a cart knocks people over, and comes home from its roof and from below the world") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    host.Do([&] { TerminalOf(host).ServerForceUnlock(); });
    GolfCart& cart = CartOf(host);
    Vector3 home = cart.transform.Position(), hall{0, -1.5f, -9};
    auto isHome = [&] { return Distance(CartOf(guest).transform.Position(), home) < 0.1f; };
    auto runInto = [&](float speed) {
        host.Do([&] { cart.ServerTeleportTo(hall, Quaternion::Euler(0, 90, 0)); });
        guest.Stand(hall + cart.Forward() * 4, hall);
        crew.Run(0.5);
        double end = crew.Now() + 2;
        bool fell = false;
        while (!fell && crew.Now() < end) {
            host.Do([&] { cart.Body()->SetVelocity(cart.Forward() * speed); });
            crew.Frame();
            fell = guest.Body()->IsRagdolled();
        }
        return fell;
    };
    CHECK_FALSE(runInto(1.5f)); // it only pushes
    CHECK(runInto(5));

    // It doesn't push anybody through a wall either.
    crew.Run(6);
    Vector3 wall{-13, -1.5f, 6};
    host.Do([&] { cart.ServerTeleportTo({-8, -1.5f, 6}, Quaternion::Euler(0, 90, 0)); });
    guest.Stand(wall, {});
    crew.Run(0.5);
    for (double end = crew.Now() + 3; crew.Now() < end; crew.Frame())
        host.Do([&] { cart.Body()->SetVelocity(cart.Forward() * 1.5f); });
    CHECK(guest.Body()->transform.Position().x > -13.5f);
    CHECK(guest.Body()->transform.Position().y > -1.6f);

    // A stick sets the wheels' angle. Holding jump while getting in doesn't sound the horn.
    host.Do([&] { cart.ServerReturnHome("the test goes on"); });
    host.Hold(Key::Space);
    CHECK(GetIn(crew, host, "DriverSeat"));
    CHECK_FALSE(cart.HornHeld());
    host.Release(Key::Space);
    crew.Run(0.1);
    host.Press("buttonSouth");
    host.Tilt("leftStick", {0.5f, 0});
    crew.Run(0.6);
    CHECK(guest.Do([&] { return CartOf(guest).HornHeld(); }));
    CHECK(CartOf(guest).CurrentSteerAngle() == doctest::Approx(18).epsilon(0.1));
    host.Press("buttonSouth", false);
    host.Tilt("leftStick", {});
    host.Tap(Key::E);
    crew.Run(1);
    CHECK_FALSE(cart.AnySeatOccupied());

    // Nobody gets out through the depot's wall or its shutter.
    host.Do([] { DebugConsole::CheatsUnlocked() = true; }); // nor needs to go there first
    for (float x : {-10.0f, -12.6f}) {
        host.Do([&] { cart.ServerTeleportTo({x, 0, 17.25f}, Quaternion::Euler(0, -90, 0)); });
        crew.Run(0.5);
        guest.Do([&] { CartOf(guest).DriverSeat()->RequestEnter(*guest.Body()); });
        crew.Run(0.8);
        CHECK(cart.AnySeatOccupied());
        guest.Tap(Key::E);
        crew.Run(1);
        CHECK(guest.Body()->transform.Position().z < 18);
    }

    host.Do([&] { cart.ServerTeleportTo(hall + Vector3{0, 2.5f, 0}, Quaternion::Euler(0, 0, 180)); });
    crew.Run(2);
    CHECK_FALSE(isHome());
    crew.Run(4);
    CHECK(isHome());
    host.Do([&] { cart.ServerTeleportTo({0, -7, 0}, {}); });
    crew.Run(3);
    CHECK(isHome());
}
