#include "game/settings/ScreenModes.h"

#include "engine/base/Log.h"

#include <doctest/doctest.h>

static std::string Text(const std::vector<DisplayMode>& modes) {
    std::string text;
    for (const DisplayMode& mode : modes)
        text += fmt::format("{}x{}@{} ", mode.size.x, mode.size.y, mode.refreshRate);
    return text;
}

TEST_CASE(
    "each size is offered once, at the rate nearest to the desktop's, and small displays get scaled ones") {
    DisplayMode desktop{{1920, 1080}, 60};
    ScreenModes modes({{{1280, 720}, 144}, {{1280, 720}, 59}, {{2560, 1440}, 30}, {{800, 600}, 60}}, desktop);
    CHECK(Text(modes.Offered()) == "2560x1440@30 1920x1080@60 1280x720@59 ");
    CHECK(modes.Find({1280, 720}) == 2);
    CHECK(modes.Find({0, 0}) == 1);
    {
        int warnings = 0;
        LogListener listener([&](LogLevel, std::string_view) { ++warnings; });
        for (int i = 0; i < 2; ++i) CHECK(modes.Find({1024, 768}) == 1);
        CHECK(warnings == 1);
    }
    ScreenModes square({{{1280, 1024}, 60}}, desktop);
    CHECK(square.PictureSize(1, WindowMode::Exclusive) == Vector2Int(1280, 1024));
    CHECK(square.PictureSize(1, WindowMode::Borderless) == Vector2Int(1280, 720)); // not stretched
    CHECK(Text(ScreenModes({desktop}, desktop).Offered()) ==
          "1920x1080@60 1632x918@60 1440x810@60 1280x720@60 960x540@60 ");
}
