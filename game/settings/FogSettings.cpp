#include "game/settings/FogSettings.h"

#include "engine/data/Format.h"
#include "engine/render/Quality.h"
#include "engine/render/SceneFog.h"
#include "engine/render/Screen.h"
#include "game/settings/DebugConsole.h"
#include "game/settings/Settings.h"

#include <algorithm>
#include <sstream>

void FogSettings::Apply(int quality) {
    Quality::FogGrid& fog = Quality::Current().fog;
    fog.isOn = quality > 0;
    if (!fog.isOn) return;
    struct Tier {
        int pixelSize, slices, octaves;
    };
    static constexpr Tier FogTiers[] = {{16, 64, 1}, {12, 96, 2}, {10, 128, 2}};
    const Tier& tier = FogTiers[std::min(quality, 3) - 1];
    fog.pixelSize = tier.pixelSize, fog.slices = tier.slices, fog.octaves = tier.octaves;
}

void FogSettings::Command(std::string_view argument) {
    const SceneFog* scene = SceneFog::Current();
    if (!scene) return DebugConsole::Print("This scene has no fog.");

    Quality::FogGrid& fog = Quality::Current().fog;
    if (argument == "reset") {
        fog.distance = 0;
        if (const Settings* settings = SettingsManager::Current()) Apply(settings->volumetricsQuality);
    } else if (!argument.empty()) {
        std::istringstream words{std::string(argument)};
        std::string pixelSize, slices, octaves, distance;
        words >> pixelSize >> slices >> octaves >> distance;
        auto size = Parse<int32_t>(pixelSize), count = Parse<int32_t>(slices);
        if (!size || !count)
            return DebugConsole::Print("Usage: fog [<pixelSize> <slices> [octaves] [distance]] | fog reset");
        fog.isOn = true;
        fog.pixelSize = std::max(*size, 3);
        fog.slices = std::clamp(*count, 32, 240);
        fog.octaves = std::max(Parse<int32_t>(octaves).value_or(fog.octaves), 1);
        if (auto metres = Parse<float>(distance)) fog.distance = Max(*metres, 10);
    }

    auto cells = [&](float pixels) { return (int(pixels) + fog.pixelSize - 1) / fog.pixelSize; };
    int columns = cells(Screen::Size().x), rows = cells(Screen::Size().y);
    DebugConsole::Print(FormatText("fog: {0}, pixel size {1}, slices {2}, octaves {3}, distance {4:0.#} m -> "
                                   "{5}x{6}x{2} ={7:0.00}M cells",
                                   {fog.isOn ? "on" : "off", fog.pixelSize, fog.slices, fog.octaves,
                                    fog.distance > 0 ? fog.distance : scene->distance, columns, rows,
                                    double(columns) * rows * fog.slices / 1e6}));
}
