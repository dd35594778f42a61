#include "game/cameras/SecurityCamera.h"

#include "game/player/Player.h"
#include "game/player/testing/TakePicture.h"

#include <doctest/doctest.h>

TEST_CASE("security cameras follow the nearest player in sight, and sweep alike on all peers" *
          doctest::test_suite("security cameras")) {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    auto camera = [](PlayingMember& member) {
        return member.Do([] { return GameObject::FindById("camera-lobby")->Get<SecurityCamera>(); });
    };
    auto lens = [&](PlayingMember& member) {
        return member.Do([&] {
            const SecurityCamera& one = *camera(member);
            return one.cameraHead->transform.ToWorldDirection(one.lensAxis);
        });
    };
    // How far past a player's chest it looks, in degrees.
    auto misses = [&](PlayingMember& member, int player) {
        return member.Do([&] {
            Vector3 chest = member.Body(player)->WorldPosition() + Vector3(0, 1.4f, 0);
            return Angle(lens(member), chest - camera(member)->cameraHead->transform.Position());
        });
    };
    auto watched = [&](PlayingMember& member) {
        return member.Do([&] {
            const Player* player = camera(member)->Watched();
            return !player ? -1 : player == member.Body(0) ? 0 : 1;
        });
    };

    // Nobody is near: it sweeps there and back, always looking down a little.
    for (PlayingMember* member : {&host, &guest}) {
        SecurityCamera& one = *camera(*member);
        one.sweepSpeed = 80, one.searchMaxSpeed = 300, one.searchResponse = 30;
        member->Stand({0, 0, -15}, {0, 1, 0});
    }
    crew.Run(1);
    CHECK(watched(host) == -1);
    float left = 180, right = -180;
    for (int i = 0; i < 32; ++i) {
        crew.Run(0.2);
        Vector3 way = lens(host);
        float yaw = SignedAngle({1, 0, 0}, way.Flat(), {0, 1, 0});
        left = Min(left, yaw), right = Max(right, yaw);
        CHECK(way.y < -0.35f);
        CHECK(Angle(way, lens(guest)) < 12);
    }
    CHECK(left == doctest::Approx(-60).epsilon(0.04));
    CHECK(right == doctest::Approx(60).epsilon(0.04));

    // Both are in the lobby: it looks at the nearer one, on each peer.
    host.Stand({2, 0, -25}, {0, 1, -20});
    guest.Stand({-1, 0, -20.5f}, {-4, 2.5f, -18.8f});
    crew.Run(2);
    for (PlayingMember* member : {&host, &guest}) {
        CHECK(watched(*member) == 1);
        CHECK(misses(*member, 1) < 4);
    }
    TakePicture(crew, guest, "watched");
    TakePicture(crew, guest, "camera-arm", {-3.1f, 2.6f, -18.2f}, {-3.8f, 2.7f, -18.8f});
    guest.Stand({2, 0, -15}, {0, 1, 0});
    crew.Run(2);
    CHECK(watched(host) == 0);
    CHECK(misses(host, 0) < 4);

    if (!getenv("EGGSHIFT_PICTURES")) return;
    host.Stand({28.4f, 0, 7.7f}, {31.2f, 2, 7.7f});
    host.Do([] { Graphics::Open(); });
    crew.Run(3); // until each screen has its picture
    TakePicture(crew, host, "wall");
}
