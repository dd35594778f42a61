// A crew whose bodies go through everything that can happen to them, in random order. Nobody must end up stuck,
// duplicated or without control. EGGSHIFT_ANTICS_SECONDS makes it run longer, EGGSHIFT_ANTICS_SEED differently.
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Physics.h"
#include "game/player/InteractionStation.h"
#include "game/player/Player.h"
#include "game/player/motor/GroundLayers.h"
#include "game/player/motor/Ladder.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/player/pills/PlayerPillEffects.h"
#include "game/player/ragdoll/RagdollStateController.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/settings/DebugConsole.h"

#include <cstdlib>
#include <doctest/doctest.h>

namespace {

// Three players, the host and two who join, and one seeded generator that picks the acts, the
// pauses and the delays. Act does one thing to one member; CheckAll ends whatever is going on and
// then tests everybody.
struct Antics {
    Random random;
    PlayerCrew crew{1};

    explicit Antics(uint32_t seed) : random(seed) {
        Join();
        Join();
    }

    void Join() {
        PlayingMember& member = crew.Join({.delay = random.Float(0, 0.15f), .loss = 0.05f});
        crew.RunUntil([&] { return member.InWorld(); }, 60);
        crew.Run(0.3);
    }

    ::Player& OnServer(PlayingMember& member) {
        // Each peer has its own object for a player, and the net id is what they share. The result
        // is the server's object, so use it only inside the host's Do.
        uint32_t id = member.Do([] { return Player::Local()->NetId(); });
        return crew.Host().Do([&]() -> ::Player& {
            for (::Player* each : Player::All())
                if (each->NetId() == id) return *each;
            throw std::runtime_error("the server lost a player");
        });
    }

    void Act() {
        PlayingMember& member = crew[size_t(random.Int(0, int(crew.Size())))];
        ::Player& body = OnServer(member);
        // The push and the duration are drawn even for acts that don't use them.
        Vector3 push = random.InSphere() * 80;
        float seconds = random.Float(0.1f, 2);
        // The upper bound is exclusive, here as in the choice of the member, so this gives 0 to
        // 12. Both 5 and 6 stand for a chair, which makes sitting down twice as likely as any
        // other act.
        int what = random.Int(0, 13);
        INFO("act ", what);
        if (what == 0) crew.Host().Do([&] { body.ServerRagdoll(seconds, push, body.WorldPosition()); });
        if (what == 1) crew.Host().Do([&] { body.ServerKnockOut(seconds, push, body.WorldPosition()); });
        if (what == 2) crew.Host().Do([&] { body.ServerSleepInBed(body.WorldPosition(), seconds, true); });
        if (what == 3) crew.Host().Do([&] { body.ServerWakeUp(); });
        if (what == 4) crew.Host().Do([&] { body.ServerRecoverTo({-30, 0, 5}, {}); });
        if (what == 5 || what == 6)
            member.Do([&] {
                auto chairs = GameObject::FindAll<Chair>();
                chairs[size_t(random.Int(0, 3))]->RequestEnter(*Player::Local());
            });
        if (what == 7) member.Tap(Key::E);
        if (what == 8) member.Stand({12, 6, 3}, {8, 6, 3}); // over the pit
        if (what == 9)
            member.Do([&] {
                // Half a unit in front of the ladder and facing it, so that a member who has W
                // held walks right into it.
                const Ladder& ladder = *GameObject::Find<Ladder>();
                Vector3 foot = ladder.transform.Position() + ladder.FaceNormal() * 0.5f;
                Player::Local()->GetCharacter()->SetPositionAndRotation(
                    {foot.x, 1, foot.z}, Quaternion::LookRotation(-ladder.FaceNormal()), true);
            });
        // Presses or releases with equal chance. The key then stays as it is during the acts that
        // follow, so members also walk while other things happen to them.
        if (what == 10) member.Hold(Key::W, random.Value() < 0.5f);
        // The host runs the server and can't leave. For the others, about 1 act in 43 gets this
        // far when picked: 1/13 times 0.3.
        if (what == 11 && random.Value() < 0.3f && &member != &crew.Host()) {
            // A member whose program crashes stays in the server's list for a while, so the counts
            // differ until it is removed. Another crash has to wait for that, and meanwhile
            // members only leave in the regular way. Join then fills the place again.
            bool allAreKnown = crew.Host().Do([&] { return Player::All().size() == crew.Size(); });
            allAreKnown&& random.Value() < 0.5f ? crew.Drop(member) : crew.Leave(member);
            Join();
        }
        if (what == 12) crew.Host().Do([&] { body.GetPillEffects()->ServerApply(PillEffect::Acid); });
    }

    // Everyone is on their feet, exists once, and can walk.
    void CheckAll() {
        for (size_t i = 0; i < crew.Size(); ++i) {
            PlayingMember& member = crew[i];
            // Keys held by an earlier act would make the member walk on during the checks.
            for (Key key : {Key::W, Key::E}) member.Release(key);
            ::Player& body = OnServer(member);
            crew.Host().Do([&] {
                body.ServerWakeUp();
                body.GetPillEffects()->ServerClear();
            });
        }
        // Long enough to wake up, return from a trip and get back on their feet, over slow
        // connections too.
        crew.Run(6);
        // Players whose program crashed are removed after a while.
        crew.RunUntil([&] { return crew.Host().Do([&] { return Player::All().size() == crew.Size(); }); },
                      30);
        for (size_t i = 0; i < crew.Size(); ++i) {
            PlayingMember& member = crew[i];
            // Sitting is no fault in itself, so everyone is asked to leave their chair before the
            // checks.
            member.Do([] { Player::Local()->RequestExitStation(); });
            crew.Run(0.5);
            member.Do([] { // nobody is inside a wall or the floor
                Vector3 feet = Player::Local()->transform.Position();
                // With its radius of 0.25 the capsule reaches from 0.1 to 1.05 above the feet. The
                // gap at the bottom keeps the floor they stand on from counting as an overlap.
                CHECK(!Physics::CheckCapsule(feet + Vector3(0, 0.35f, 0), feet + Vector3(0, 0.8f, 0), 0.25f,
                                             GroundLayers(), Physics::Triggers::Ignore));
                CHECK(feet.y > -2);
            });
            // Each walks in a lane of their own, at 4, 5.2 and 6.4, so that they don't run into
            // one another.
            float lane = 4 + 1.2f * float(i);
            member.Stand({-30, 0, lane}, {-26, 1.6f, lane});
        }
        crew.Run(0.5);
        for (size_t i = 0; i < crew.Size(); ++i) crew[i].Hold(Key::W);
        crew.Run(1);
        for (size_t i = 0; i < crew.Size(); ++i) crew[i].Release(Key::W);
        // Lets them come to a halt and the last positions arrive, as the peers are compared to
        // within 0.05 below.
        crew.Run(1.5);
        for (size_t i = 0; i < crew.Size(); ++i) {
            INFO("member ", i);
            uint32_t id = crew[i].Do([] { return Player::Local()->NetId(); });
            Vector3 place = crew[i].Do([] { return Player::Local()->WorldPosition(); });
            // They started at -30, so each must have walked more than 2 units in that second. A
            // member who is stuck or without control fails here.
            CHECK(place.x > -28);
            // Compares where the member believes to be with what each peer shows, including the
            // member's own. A player left over from someone who is gone shows up in the count.
            for (size_t peer = 0; peer < crew.Size(); ++peer) {
                INFO("seen by ", peer);
                crew[peer].Do([&] {
                    CHECK(Player::All().size() == crew.Size());
                    for (::Player* player : Player::All()) {
                        if (player->NetId() != id) continue;
                        CHECK(Distance(player->WorldPosition(), place) < 0.05f);
                        CHECK(!player->IsAsleep());
                        CHECK(!player->IsRagdolled());
                        CHECK(!player->CurrentStation());
                        CHECK(player->GetCharacter()->GetState().stance == Stance::Stand);
                    }
                    for (Chair* chair : GameObject::FindAll<Chair>()) CHECK(!chair->IsOccupied());
                });
            }
        }
    }
};

// Uses the usual value if the variable isn't set.
double Setting(const char* name, double usual) {
    const char* text = std::getenv(name);
    return text ? std::atof(text) : usual;
}
}

TEST_CASE("whatever happens to a crew's bodies, all are fine in the end" * doctest::test_suite("antics")) {
    Antics antics(uint32_t(Setting("EGGSHIFT_ANTICS_SEED", 1)));
    double seconds = Setting("EGGSHIFT_ANTICS_SECONDS", 20);
    antics.crew.Host().Do(
        [] { DebugConsole::CheatsUnlocked() = true; }); // so that they sit down from anywhere
    // Only the pauses count, not the time spent on joining and checking. A round has 25 of them of
    // 0.75 s on average, about 19 s, so the usual 20 s typically give one or two rounds.
    for (double time = 0; time < seconds;) {
        for (int act = 0; act < 25; ++act) {
            antics.Act();
            double pause = double(antics.random.Float(0, 1.5f));
            antics.crew.Run(pause);
            time += pause;
        }
        antics.CheckAll();
        MESSAGE("after ", time, " s");
    }
}
