#include "game/day/GamePause.h"

#include "engine/audio/Audio.h"
#include "engine/base/Log.h"
#include "engine/net/NetworkManager.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Scene.h"
#include "engine/objects/Time.h"

#include <doctest/doctest.h>

TEST_CASE("a pause, only possible where nobody can join, stops time and sound, and ends with the scene") {
    Peer peer{{}};
    Peer::Scope scope{peer};
    std::string log;
    LogListener listener([&](LogLevel, std::string_view line) { log += std::string(line) + "\n"; });
    peer.Start();
    auto run = [&](double seconds) {
        for (double t = 0; t < seconds; t += 0.02) peer.Frame(0.02);
    };
    GamePause::Pause();
    CHECK(!GamePause::IsPaused());
    CHECK(log.find("[GamePause] pause refused: only an offline session can pause") != log.npos);

    auto& manager = GameObject::Create("Manager").Add<NetworkManager>();
    manager.listen = false;
    manager.StartHost();
    run(1);
    double before = GameTime::Now();
    double world = Time::Now();
    for (int i = 0; i < 2; ++i) GamePause::Pause(), run(5); // a second one changes nothing
    CHECK(Audio::IsPaused());
    CHECK(Time::Now() == world);
    CHECK(GameTime::Now() == doctest::Approx(before));
    CHECK(GamePause::PausedSeconds() == doctest::Approx(10).epsilon(0.01));
    for (int i = 0; i < 2; ++i) GamePause::Resume();
    CHECK(GameTime::Now() == doctest::Approx(before));
    run(1);
    CHECK(GameTime::Now() == doctest::Approx(before + 1).epsilon(0.05));

    GamePause::Pause();
    Scenes::Load("Demos/Menu");
    run(0.1);
    CHECK(!Audio::IsPaused());
    CHECK(GamePause::PausedSeconds() == 0);
}
