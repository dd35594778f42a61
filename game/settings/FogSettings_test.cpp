#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Quality.h"
#include "engine/render/RenderPass.h"
#include "engine/render/SceneFog.h"
#include "game/settings/DebugConsole.h"
#include "game/settings/Settings.h"

#include <doctest/doctest.h>

TEST_CASE("the settings say how finely fog is drawn, and the console's command changes it") {
    Peer peer({});
    Peer::Scope scope(peer);
    std::string last;
    LogListener listener([&](LogLevel, std::string_view line) { last = line; });
    SettingsManager& manager = GameObject::Create("settings").Add<SettingsManager>();
    const Quality::FogGrid& fog = Quality::Current().fog;
    for (auto [quality, pixelSize, isOn] : {std::tuple(5, 10, true), {1, 16, true}, {0, 16, false}}) {
        manager.GetSettings().volumetricsQuality = quality;
        manager.SaveSettings();
        CHECK(fog.isOn == isOn);
        CHECK(fog.pixelSize == pixelSize);
    }

    DebugConsole::RunCommand("fog 2 500");
    CHECK(last == "This scene has no fog.");
    GameObject::Create("air").Add<SceneFog>();
    struct {
        const char *command, *answer;
    } cases[] = {
        {"fog", "fog: off, pixel size 16, slices 64, octaves 1, distance 60 m -> 80x45x64 =0.23M cells"},
        {"Fog 2 500",
         "fog: on, pixel size 3, slices 240, octaves 1, distance 60 m -> 427x240x240 =24.60M cells"},
        {"fog 20 32 0 12.5",
         "fog: on, pixel size 20, slices 32, octaves 1, distance 12.5 m -> 64x36x32 =0.07M cells"},
        {"fog 20 many", "Usage: fog [<pixelSize> <slices> [octaves] [distance]] | fog reset"},
        {"fog 20", "Usage: fog [<pixelSize> <slices> [octaves] [distance]] | fog reset"},
        {"fog reset",
         "fog: off, pixel size 20, slices 32, octaves 1, distance 60 m -> 64x36x32 =0.07M cells"},
        {"frog", "Unknown command: frog"}};
    for (auto& [command, answer] : cases) {
        DebugConsole::RunCommand(command);
        CHECK(last == answer);
    }
}
