// Badges in readers, with real hands: who is signed in, who was first, and what the cord does.
#include "engine/objects/GameObject.h"
#include "engine/render/Renderer.h"
#include "game/daycycle/BreakManager.h"
#include "game/facility/BadgeReader.h"
#include "game/facility/IdBadge.h"
#include "game/facility/QuartersDoor.h"
#include "game/facility/QuartersRoom.h"
#include "game/machines/DepositMachine.h"
#include "game/notices/testing/Told.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

namespace {

IdBadge& BadgeOf(PlayingMember& member, int index = -1) {
    Player* player = member.Body(index);
    return member.Do([&]() -> IdBadge& { return *player->gameObject.GetInChildren<IdBadge>(); });
}

// The reader inside or outside a player's room.
BadgeReader& ReaderOf(PlayingMember& member, int room, const char* name) {
    return member.Do([&]() -> BadgeReader& {
        return *QuartersRoom::Get(room)->Door()->transform.FindChild(name)->gameObject.Get<BadgeReader>();
    });
}

Player* SignedIn(PlayingMember& member, BadgeReader& reader) {
    return member.Do([&] { return reader.SignedInPlayer(); });
}

void StandBefore(PlayingMember& member, BadgeReader& reader) {
    auto [feet, face] = member.Do([&] {
        return std::pair(reader.transform.ToWorldPoint({0, 0, 0.8f}),
                         reader.transform.ToWorldPoint({0, -0.08f, 0.07f}));
    });
    member.Stand({feet.x, 0, feet.z}, face);
}
}

TEST_CASE("players who first leave their room during a shift are told how a day begins the next morning") {
    PlayerCrew crew(2);
    PlayingMember& guest = crew[1];
    auto opensDoor = [&] {
        StandBefore(guest, ReaderOf(guest, 1, "InnerReader"));
        crew.Run(0.4);
        guest.Tap(Key::E);
        crew.Run(1.5);
        guest.Tap(Key::E); // takes the badge along
        return guest.Do([] { return QuartersRoom::Get(1)->Door()->IsOpen(); });
    };
    crew.BeginShift();
    CHECK(opensDoor());
    crew.Run(7); // it closes by itself
    crew.Host().Do([] { BreakManager::Instance()->ResetToStartOfDay(); });
    crew.Run(0.5);
    CHECK(opensDoor());
    crew.RunUntil([&] { return IsTold(guest, "Tip_WaitForCrew"); }, 10);
}

TEST_CASE("a badge opens its owner's door, and comes back") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    crew.Run(1);
    BadgeReader &reader = ReaderOf(host, 1, "InnerReader"), &seen = ReaderOf(guest, 1, "InnerReader");
    auto isOpen = [&] { return host.Do([] { return QuartersRoom::Get(1)->Door()->IsOpen(); }); };
    CHECK(BadgeOf(guest).IsPocketed());

    StandBefore(guest, seen);
    crew.Run(0.4);
    guest.Tap(Key::E);
    crew.Run(0.1);
    CHECK(seen.HasBadge()); // before anybody else knows
    crew.Run(1.2);
    CHECK(SignedIn(host, reader) == host.Body(1));
    CHECK(BadgeOf(host, 1).IsInReader());
    CHECK(BadgeOf(guest).IsInReader());
    CHECK(isOpen());
    crew.Run(7); // the badge keeps the door open
    CHECK(isOpen());
    PlayingMember& late = crew.Join();
    crew.RunUntil([&] { return late.InWorld() && late.Body(1); }, 30);
    crew.Run(0.5);
    CHECK(BadgeOf(late, 1).IsInReader());
    CHECK(late.Do([] {
        return QuartersRoom::Get(1)->Door()->transform.FindChild("TopPanel")->LocalPosition().y;
    }) > 1);

    guest.Tap(Key::E);
    crew.Run(1);
    CHECK(BadgeOf(guest).IsPocketed());
    CHECK(BadgeOf(host, 1).IsPocketed());
    CHECK_FALSE(reader.HasBadgeAuthoritative());
    crew.Run(5);
    CHECK_FALSE(isOpen());

    // From inside, the host's badge opens it too. When the host is moved to the room next door, the badge comes
    // along.
    guest.Stand({0, 0, -14}, {0, 1.5f, 0});
    StandBefore(host, reader);
    crew.Run(0.4);
    host.Tap(Key::E);
    crew.Run(1.5);
    CHECK(isOpen());
    host.Do([] { Player::Local()->Unstuck(); });
    crew.Run(1.5);
    CHECK(BadgeOf(host).IsPocketed());
    CHECK(BadgeOf(guest, 0).IsPocketed());
    CHECK_FALSE(reader.HasBadgeAuthoritative());
    crew.Run(5);
    CHECK_FALSE(isOpen());

    // From outside it doesn't.
    BadgeReader& outside = ReaderOf(host, 1, "OuterReader");
    StandBefore(host, outside);
    crew.Run(0.4);
    host.Tap(Key::E);
    crew.Run(1.5);
    CHECK(SignedIn(host, outside) == host.Body());
    CHECK_FALSE(isOpen());
    CHECK(LastTip(host) == "Tip_RoomOfOther");

    // The host's own reader accepts the badge, even though it was left in the other one.
    BadgeReader& own = ReaderOf(host, 0, "OuterReader");
    host.Stand({0.9f, 0, -20.8f}, {0, 1.5f, 0});
    crew.RunUntil([&] { return IsTold(host, "Tip_BadgeTether"); }, 2);
    CHECK(BadgeOf(host).IsInReader());
    StandBefore(host, own);
    crew.Run(0.4);
    host.Tap(Key::E);
    crew.Run(1.5);
    CHECK_FALSE(IsTold(host, "Tip_BadgeTether")); // the cord no longer holds the host
    CHECK(SignedIn(host, own) == host.Body());
    CHECK(BadgeOf(guest, 0).CurrentReader() == &ReaderOf(guest, 0, "OuterReader"));
    CHECK_FALSE(outside.HasBadgeAuthoritative());

    // With the badge outside, the host can reach the bed, and stays there.
    auto inRoom = [&](Vector3 place) {
        return host.Do([&] { return QuartersRoom::Get(0)->transform.ToWorldPoint(place); });
    };
    host.Stand(inRoom({0, 0, 0.4f}), inRoom({-0.8f, 1.6f, 4.6f}));
    host.Hold(Key::W);
    crew.Run(1.5);
    host.Release(Key::W);
    crew.Run(0.3);
    Vector3 bedside = host.Body()->WorldPosition();
    CHECK(Distance(bedside, inRoom({-0.8f, 0, 4.6f})) < 1);
    crew.Run(1);
    CHECK(BadgeOf(host).IsInReader());
    CHECK(Distance(host.Body()->WorldPosition(), bedside) < 0.1f);

    // Players who are suddenly far away from the reader get their badge back.
    host.Stand({0, 0, -14}, {0, 1.5f, 0});
    crew.Run(1.5);
    CHECK(BadgeOf(host).IsPocketed());
    CHECK_FALSE(own.HasBadgeAuthoritative());

    // So do players who keep walking against the cord.
    BadgeReader& seller = host.Do([]() -> BadgeReader& {
        return *GameObject::Find<DepositMachine>()->gameObject.GetInChildren<BadgeReader>();
    });
    StandBefore(host, seller);
    crew.Run(1);
    host.Tap(Key::E);
    crew.Run(2);
    CHECK(BadgeOf(host).IsInReader());
    host.LookAt(host.Body()->WorldPosition() + Vector3{0, 1.6f, 30});
    host.Hold(Key::W);
    crew.Run(4);
    host.Release(Key::W);
    CHECK_FALSE(seller.HasBadgeAuthoritative());
}

TEST_CASE("a badge is not left in mid-air when a wall makes its owner's body fade") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    crew.Run(1);
    auto isVisible = [&](IdBadge& badge) { return !badge.gameObject.Get<Renderer>()->forcedOff; };
    for (bool inReader : {false, true}) {
        StandBefore(guest, ReaderOf(guest, 1, "InnerReader"));
        crew.Run(0.4);
        CHECK(isVisible(BadgeOf(guest)));
        if (inReader) guest.Tap(Key::E);
        crew.Run(1);
        guest.Hold(Key::W);
        crew.Run(1);
        guest.Hold(Key::W, false);
        CHECK(BadgeOf(guest).IsInReader() == inReader);
        CHECK(isVisible(BadgeOf(guest)) == inReader);
        CHECK(isVisible(BadgeOf(host, 1)));
    }
}

TEST_CASE("players who know about the cord are told about it again when they can't see the reader") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    BadgeReader& reader = ReaderOf(host, 1, "OuterReader");
    StandBefore(host, reader);
    for (int i = 0; i < 3; ++i) { // in, out, and in again
        crew.Run(1);
        host.Tap(Key::E);
    }
    crew.Run(1);
    const Vector3 away{0.9f, 0, -20.8f}, slot = reader.transform.Position();
    auto isTaut = [&] { return host.Do([&] { return host.Body()->GetCharacter()->IsTetherTaut(); }); };
    for (bool sees : {true, false}) {
        host.Stand(away, sees ? slot : 2 * away - slot);
        crew.RunUntil(isTaut, 2);
        crew.Run(0.5);
        CHECK(BadgeOf(host).IsInReader());
        CHECK(IsTold(host, "Tip_BadgeTether") == !sees);
        StandBefore(host, reader);
        crew.Run(1);
    }
}

TEST_CASE("of two players who reach for a reader, the earlier one gets it") {
    PlayerCrew crew(1);
    PlayingMember& slow = crew.Join({.delay = 0.15, .loss = 0.05});
    PlayingMember& quick = crew.Join({.delay = 0.02});
    crew.RunUntil([&] { return slow.InWorld() && quick.InWorld(); }, 30);
    crew.Run(1);
    for (PlayingMember* member : {&slow, &quick}) StandBefore(*member, ReaderOf(*member, 3, "OuterReader"));
    crew.Run(0.5);
    int first = slow.Player()->index, second = quick.Player()->index;
    slow.Tap(Key::E);
    crew.Run(0.06);
    quick.Tap(Key::E); // its request arrives first
    crew.Run(2);
    for (PlayingMember* member : {&crew.Host(), &slow, &quick}) {
        CHECK(SignedIn(*member, ReaderOf(*member, 3, "OuterReader")) == member->Body(first));
        CHECK(BadgeOf(*member, first).IsInReader());
        CHECK(BadgeOf(*member, second).IsPocketed());
    }
    crew.Leave(slow);
    crew.Run(1);
    CHECK_FALSE(ReaderOf(quick, 3, "OuterReader").HasBadge());
}

TEST_CASE("a badge that is moved to another reader, but refused there, ends up in neither") {
    PlayerCrew crew(3);
    PlayingMember &host = crew.Host(), &guest = crew[1], &friendly = crew[2];
    StandBefore(guest, ReaderOf(guest, 2, "OuterReader"));
    crew.Run(0.5);
    guest.Tap(Key::E);
    crew.Run(1.5);
    BadgeReader &left = ReaderOf(host, 2, "OuterReader"), &asked = ReaderOf(host, 3, "OuterReader");
    CHECK(SignedIn(host, left) == host.Body(1));

    StandBefore(guest, ReaderOf(guest, 3, "OuterReader"));
    host.Do([&] { asked.Locked = true; });
    crew.Run(0.6);
    guest.Tap(Key::E);
    crew.Run(1.5);
    CHECK_FALSE(left.HasBadgeAuthoritative());
    CHECK_FALSE(asked.HasBadgeAuthoritative());
    for (PlayingMember* member : {&host, &guest, &friendly}) CHECK(BadgeOf(*member, 1).IsPocketed());
}

TEST_CASE("a badge that is refused late, over a slow connection, leaves the reader's display off") {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.6});
    crew.RunUntil([&] { return guest.InWorld(); }, 60);
    crew.Run(2);
    BadgeReader& seen = ReaderOf(guest, 1, "InnerReader");
    host.Do([&] { ReaderOf(host, 1, "InnerReader").Locked = true; });
    StandBefore(guest, seen);
    crew.Run(2);
    auto isOn = [&] {
        return guest.Do([&] { return seen.transform.FindChild("On")->gameObject.IsActive(); });
    };
    guest.Tap(Key::E);
    crew.Run(1);
    CHECK(isOn());
    crew.Run(2);
    CHECK_FALSE(isOn());
    CHECK(BadgeOf(guest).IsPocketed());
}

TEST_CASE("a badge that one reader refuses late stays in the next one") {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.4});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    crew.Run(2);
    auto first = [](PlayingMember& member) -> BadgeReader& { return ReaderOf(member, 2, "OuterReader"); };
    auto next = [](PlayingMember& member) -> BadgeReader& { return ReaderOf(member, 3, "OuterReader"); };
    for (PlayingMember* member : {&host, &guest}) StandBefore(*member, first(*member));
    crew.Run(0.5);
    host.Tap(Key::E);
    crew.Run(0.04);
    guest.Tap(Key::E);
    crew.Run(0.5);
    CHECK(BadgeOf(guest).CurrentReader() == &first(guest));
    StandBefore(guest, next(guest));
    crew.Run(0.1);
    guest.Tap(Key::E);
    crew.Run(2);
    CHECK(SignedIn(host, first(host)) == host.Body(0));
    CHECK(SignedIn(host, next(host)) == host.Body(1));
    CHECK(BadgeOf(guest).CurrentReader() == &next(guest));
}
