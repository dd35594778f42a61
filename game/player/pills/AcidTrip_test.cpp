// A player who goes for a walk while the body stays, as all peers see it.
#include "engine/objects/GameObject.h"
#include "game/notices/EyelidUI.h"
#include "game/player/Player.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/player/pills/PlayerPillEffects.h"
#include "game/player/ragdoll/NetworkRagdollSync.h"
#include "game/player/ragdoll/RagdollStateController.h"
#include "game/player/testing/TakePicture.h"

#include <doctest/doctest.h>

namespace {
constexpr Vector3 Start{-30, 0, 5};

// Brings a crew of two to the middle of a trip: the traveller has taken acid and walked away from
// the body. The traveller's connection is slow and loses packets, so the tests let simulated time
// pass after a server call before they look at other peers.
struct Trip {
    PlayerCrew crew{1};
    PlayingMember &host = crew.Host(), &traveller = crew.Join({.delay = 0.08, .loss = 0.1});

    Trip() {
        crew.RunUntil([&] { return traveller.InWorld(); }, 30);
        traveller.Stand(Start, Start + Vector3{5, 1.6f, 0});
        host.Stand(Start + Vector3{2.4f, 0, -1.6f}, Start);
        crew.Run(1);
        // Only the server hands out effects. The traveller's own peer learns of it through the
        // synced state and then leaves the body by itself, so W can already be down while the body
        // is still in use, and the body may drop a little past Start.
        host.Do([&] { Effects().ServerApply(PillEffect::Acid); });
        traveller.Hold(Key::W);
        crew.Run(1.5);
        traveller.Release(Key::W);
        crew.Run(0.5);
    }
    PlayerPillEffects& Effects() { return *host.Body(1)->GetPillEffects(); }
    // Asks where the given peer sees the body. During a trip this differs from Soul, which reads
    // the transform that the traveller steers.
    Vector3 BodyIn(PlayingMember& member) {
        return member.Do([&] { return member.Body(1)->WorldPosition(); });
    }
    Vector3 Soul() {
        return traveller.Do([] { return Player::Local()->transform.Position(); });
    }
    bool IsLimpFor(PlayingMember& member) {
        return member.Do(
            [&] { return member.Body(1)->gameObject.Get<RagdollStateController>()->IsRagdolled(); });
    }
    // On its feet near that place on both peers, and able to walk.
    void CheckIsWhole(Vector3 place) {
        for (PlayingMember* each : {&host, &traveller}) {
            CHECK(!IsLimpFor(*each));
            CHECK(Distance(BodyIn(*each), place) < 2);
        }
        // A second of walking backwards shows that control is back. The host must then see the
        // body within 0.1 of that transform, which fails if body and soul are still apart.
        Vector3 before = Soul();
        traveller.Hold(Key::S);
        crew.Run(1);
        traveller.Release(Key::S);
        crew.Run(0.5);
        CHECK(Distance(Soul(), before) > 1);
        CHECK(Distance(BodyIn(host), Soul()) < 0.1f);
        CHECK(!traveller.Do([] { return EyelidUI::Instance()->IsClosed(); }));
    }
};
}

TEST_CASE("on acid the body stays on the floor for everyone, and its player wakes up in it") {
    Trip trip;
    CHECK(Distance(trip.Soul(), Start) > 4);
    Vector3 lies = trip.BodyIn(trip.traveller);
    CHECK(Distance(lies, Start) < 3); // it fell, and might have rolled
    CHECK(lies.y < 0.5f);
    CHECK(Distance(trip.BodyIn(trip.host), lies) < 0.2f);
    TakePicture(trip.crew, trip.host, "acid-friend");
    trip.traveller.LookAt(lies);
    trip.crew.Run(1);
    TakePicture(trip.crew, trip.traveller, "acid-own");
    // Out of the body the player handles no items, so the button must leave the highlighted slot
    // at 0.
    trip.traveller.Press("rightShoulder"), trip.traveller.Press("rightShoulder", false);
    trip.crew.Frame();
    CHECK(trip.traveller.Do([] { return Player::Local()->GetItemHolder()->HighlightedSlot(); }) == 0);

    // The soul can stumble without anybody seeing it.
    trip.host.Do([&] { trip.host.Body(1)->ServerRagdoll(0.5f); });
    // Five times as long as the stumble, so the soul is up again on its own peer. The host still
    // has to show the limp body in its old place.
    trip.crew.Run(2.5);
    CHECK(trip.IsLimpFor(trip.host));
    CHECK(!trip.IsLimpFor(trip.traveller));
    CHECK(Distance(trip.BodyIn(trip.host), lies) < 0.2f);

    trip.host.Do([&] { trip.Effects().ServerClear(); });
    // The lids close as soon as the end of the effect arrives. With the default 0.6 s of closed
    // eyes and 0.25 s of settling, waking takes 0.85 s, so the 2 s that follow cover it.
    trip.crew.RunUntil([&] { return trip.traveller.Do([] { return EyelidUI::Instance()->IsClosed(); }); }, 1);
    trip.crew.Run(2);
    trip.CheckIsWhole(lies);
}

TEST_CASE("players who fall asleep on the trip sleep where the soul was, and continue afterwards") {
    Trip trip;
    Vector3 soul = trip.Soul();
    trip.host.Do([&] { trip.host.Body(1)->ServerKnockOut(2); });
    // Still within the 2 s of sleep. Both peers must now see the body where the soul was, as
    // falling asleep gives up the one left behind.
    trip.crew.Run(1.5);
    for (PlayingMember* each : {&trip.host, &trip.traveller}) {
        CHECK(trip.IsLimpFor(*each));
        CHECK(Distance(trip.BodyIn(*each), soul) < 1.5f);
    }
    trip.crew.Run(3); // awake, and the pill is still working
    CHECK(trip.traveller.Do([] { return Player::Local()->IsDetached(); }));
    trip.host.Do([&] { trip.Effects().ServerClear(); });
    trip.crew.Run(3);
    trip.CheckIsWhole(soul);
}
