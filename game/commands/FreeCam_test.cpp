#include "game/commands/FreeCam.h"

#include "engine/objects/GameObject.h"
#include "engine/render/Camera.h"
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
    auto fly = [&](double seconds) {
        for (int frames = int(seconds * 50 + 0.5); frames > 0; --frames) {
            host.Do([] { Input::Current().cursorLock = CursorLock::Locked; });
            crew.Frame();
        }
    };
    auto eye = [&] { return host.Do([] { return Player::Local()->ViewCamera()->transform.Position(); }); };
    auto walks = [&] { return host.Do([] { return Player::Local()->GameplayInput()->map.IsEnabled(); }); };
    FreeCam& cam = *host.Do([] { return GameObject::Find<FreeCam>(); });
    Vector3 own = eye();
    HatItem& crown = *host.Do([] { return GameObject::FindById("paper-crown")->Get<HatItem>(); });
    host.Do([&] { host.Body()->gameObject.Get<PlayerHatWearer>()->ServerWear(crown, false); });

    host.Do([&] { cam.Toggle(); });
    CHECK(host.Do(&FreeCam::Active));
    CHECK(!walks());
    fly(0.1);
    TakePicture(crew, host, "freecam-begin"); // no hat in the way
    host.Hold(Key::W), host.Hold(Key::D);     // no faster than with one of them
    fly(1);
    host.Release(Key::W), host.Release(Key::D);
    fly(2);
    CHECK(Distance(eye(), own) == doctest::Approx(3).epsilon(0.03));
    CHECK(Distance(host.Body()->WorldPosition(), {0, 0, -17}) < 0.1f);

    // Three notches faster, with Shift, and upward: 3 * 1.25^3 * 4 m/s.
    Vector3 before = eye();
    for (int notch = 0; notch < 3; ++notch) {
        host.Do([] {
            for (auto& device : Input::Current().Devices())
                if (device->layout.Is("Mouse")) device->Set("scroll", {0, 1});
        });
        fly(0.02);
    }
    host.Hold(Key::E), host.Hold(Key::LeftShift), host.Hold(Key::UpArrow);
    fly(0.2);
    host.Release(Key::E), host.Release(Key::LeftShift), host.Release(Key::UpArrow);
    fly(2);
    CHECK(eye().y - before.y == doctest::Approx(3 * 1.953 * 4 * 0.2).epsilon(0.05));
    CHECK(Distance(host.Do([&] { return crown.transform.Position(); }), own) < 0.3f); // it stays on the head
    TakePicture(crew, host, "freecam");

    // While the pointer is free, nothing moves the view.
    before = eye();
    host.Hold(Key::W);
    host.Do([] { Input::Current().cursorLock = CursorLock::None; });
    crew.Run(0.5);
    host.Release(Key::W);
    CHECK(Distance(eye(), before) < 0.05f);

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
        CHECK(!FreeCam::Active());
    });
    CHECK(Distance(eye(), own) < 0.1f);
    crew.Run(0.1);
    host.Do([&] { cam.Enter(); });
    CHECK(host.Logged("camera overridden by a cutscene"));
    CHECK(!host.Do(&FreeCam::Active));
    host.Do([&] { scene.Stop(); });
    crew.Run(0.5);
    CHECK(walks());
}
