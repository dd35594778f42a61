/*
 * Flies the camera away from a standing player and checks where view, body and keys are at each
 * stage. The stages are a diagonal flight, a fast climb, a try at steering behind the menu, and a
 * cutscene that takes the view back. They share one flight, so the place and speed reached in one
 * carry over to the next.
 */
#include "game/commands/FreeCam.h"

#include "engine/objects/GameObject.h"
#include "engine/render/Camera.h"
#include "game/menus/GameMenu.h"
#include "game/player/Player.h"
#include "game/player/camera/CinematicCamera.h"
#include "game/player/camera/CinematicSequence.h"
#include "game/player/items/HatItem.h"
#include "game/player/items/PlayerHatWearer.h"
#include "game/player/testing/TakePicture.h"

#include <doctest/doctest.h>

TEST_CASE("a developer's view flies off, and is back before a cutscene begins") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    host.Stand({0, 0, -17}, {0, 1.6f, 0});
    crew.Run(1);
    // Reads the lens, which is the flying view during a flight and the player's eyes otherwise.
    auto eye = [&] { return host.Do([] { return Player::Local()->ViewCamera()->transform.Position(); }); };
    auto walks = [&] { return host.Do([] { return Player::Local()->GameplayInput()->map.IsEnabled(); }); };
    FreeCam& cam = *host.Do([] { return GameObject::Find<FreeCam>(); });
    Vector3 own = eye();
    HatItem& crown = *host.Do([] { return GameObject::FindById("paper-crown")->Get<HatItem>(); });
    host.Do([&] { host.Body()->gameObject.Get<PlayerHatWearer>()->ServerWear(crown, false); });

    host.Do([&] { cam.Toggle(); });
    CHECK(host.Do(&FreeCam::Active));
    CHECK(!walks());
    crew.Run(0.1);
    TakePicture(crew, host, "freecam-begin"); // no hat in the way
    host.Hold(Key::W), host.Hold(Key::D);     // no faster than with one of them
    crew.Run(1);
    host.Release(Key::W), host.Release(Key::D);
    // The view eases after its target, so it gets time to arrive before it is measured.
    crew.Run(2);
    // One second at 3 m/s. If the two keys simply added up, it would be 4.24 m.
    CHECK(Distance(eye(), own) == doctest::Approx(3).epsilon(0.03));
    CHECK(Distance(host.Body()->WorldPosition(), {0, 0, -17}) < 0.1f);

    // Three notches faster, with Shift, and upward: 3 * 1.25^3 * 4 m/s.
    Vector3 before = eye();
    for (int notch = 0; notch < 3; ++notch) {
        host.Do([] {
            for (auto& device : Input::Current().Devices())
                if (device->layout.Is("Mouse")) device->Set("scroll", {0, 1});
        });
        crew.Run(0.02);
    }
    host.Hold(Key::E), host.Hold(Key::LeftShift), host.Hold(Key::UpArrow);
    crew.Run(0.2);
    host.Release(Key::E), host.Release(Key::LeftShift), host.Release(Key::UpArrow);
    crew.Run(2);
    // 1.25^3 is 1.953, so 0.2 s of climbing makes about 4.69 m.
    CHECK(eye().y - before.y == doctest::Approx(3 * 1.953 * 4 * 0.2).epsilon(0.05));
    CHECK(Distance(host.Do([&] { return crown.transform.Position(); }), own) < 0.3f); // it stays on the head
    TakePicture(crew, host, "freecam");

    // Nobody steers behind a menu, even with a gamepad, which needs no pointer there.
    before = eye();
    for (bool opens : {true, false}) {
        host.Press("start");
        // Pushed while the menu is open, and back at 0 before a frame runs with it closed, so any
        // movement found below happened behind the menu.
        host.Tilt("leftStick", {0, opens ? 1.0f : 0.0f});
        crew.Run(0.5);
        host.Press("start", false);
        crew.Run(0.1);
        CHECK(host.Do(&GameMenu::IsOpen) == opens);
    }
    CHECK(Distance(eye(), before) < 0.05f);
    CHECK(host.Do(&FreeCam::Active));
    // Closing the menu gives up only the menu's hold on the keys; the flight still has its own.
    CHECK(!walks());

    // The cutscene glides away from the player's own eyes, and has the view to itself.
    CinematicSequence& scene =
        *host.Do([] { return &GameObject::Create("Cutscene").Add<CinematicSequence>(); });
    host.Do([&] {
        auto& shot = GameObject::Create("Shot").Add<CinematicCamera>();
        for (float x : {0.0f, 1.0f}) {
            GameObject& point = GameObject::Create("Waypoint");
            point.transform.SetPosition({x, 2, -15});
            shot.waypoints.push_back({&point, 60});
        }
        scene.shots = {&shot};
        scene.Play();
        // Checked within the same Do: the flight must end during Play, not a frame later.
        CHECK(!FreeCam::Active());
    });
    CHECK(Distance(eye(), own) < 0.1f);
    crew.Run(0.1);
    host.Do([&] { cam.Enter(); });
    CHECK(host.Logged("camera overridden by a cutscene"));
    CHECK(!host.Do(&FreeCam::Active));
    host.Do([&] { scene.Stop(); });
    crew.Run(0.5);
    // Also shows that the refused Enter left no hold on the keys behind.
    CHECK(walks());
}
