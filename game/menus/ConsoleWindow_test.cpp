/*
 * Plays a whole console session through real key presses: locked, wrong password, unlocked,
 * completion and closing. The helpers open the window, type a line and read back the last line of
 * output. The steps build on each other, as the unlocked state and the registered command are
 * needed by the later ones. The end checks that the console and the free camera each keep the
 * player from walking.
 */
#include "game/menus/ConsoleWindow.h"

#include "engine/data/Preferences.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiText.h"
#include "game/commands/FreeCam.h"
#include "game/menus/GameMenu.h"
#include "game/player/Player.h"
#include "game/player/testing/TakePicture.h"
#include "game/settings/DebugConsole.h"

#include <doctest/doctest.h>

TEST_CASE("whoever knows the password can open the console and command the game") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.Run(1);
    host.Do([] {
        Peer::Current().GetPreferences().Set("ConsolePassword", "Omelette");
        // Made by hand, since the password was set only after the start-up step had looked for it.
        Instantiate(*Assets::LoadTemplate("Prefabs/Menus/Console"));
    });
    std::string heard;
    host.Do([&] {
        DebugConsole::RegisterCommand("Sing",
                                      [&](std::string_view song) { heard = fmt::format("<{}>", song); });
    });
    auto open = [&] {
        host.Hold(Key::LeftCtrl), host.Hold(Key::LeftShift);
        // The modifiers are held for a frame before the key that completes the shortcut.
        crew.Frame();
        host.Tap(Key::Backquote);
        crew.Frame();
        host.Release(Key::LeftCtrl), host.Release(Key::LeftShift);
        crew.Run(0.1);
    };
    auto type = [&](const char* line) {
        host.Do([&] { Input::Current().Type(line); });
        crew.Frame();
        host.Tap(Key::Enter);
        crew.Run(0.1);
    };
    auto reads = [&] {
        return host.Do([] {
            std::string all = *GameObject::FindByName("Output")->GetInChildren<UiText>()->text;
            // Without a line break, rfind gives npos, and adding 1 wraps to 0, so the whole text
            // is returned.
            return all.substr(all.rfind('\n') + 1);
        });
    };
    CHECK(!host.Do(&ConsoleWindow::IsOpen));
    open();
    REQUIRE(host.Do(&ConsoleWindow::IsOpen));
    type("sing");
    CHECK(reads() == "Unknown command: sing");
    // Differs from the password only in case, and must fail.
    type("unlock_commands omelette");
    CHECK(reads() == "Incorrect password");
    type("Unlock_Commands Omelette");
    CHECK(host.Do([] { return DebugConsole::CheatsUnlocked(); }));
    type("SING La La");
    // The command gets its arguments in lower case, and is found although it was registered as
    // "Sing".
    CHECK(heard == "<la la>");
    CHECK(reads() == "> sing la la");
    type("help");
    CHECK(reads().find(" help ") != std::string::npos);
    CHECK(reads().find(" sing ") != std::string::npos);
    host.Do([] { Input::Current().Type("si"); });
    crew.Frame();
    host.Tap(Key::Tab);
    crew.Frame();
    host.Tap(Key::Enter);
    crew.Run(0.1);
    // Tab made "sing " of "si", and the added space was trimmed on Enter.
    CHECK(reads() == "> sing");

    // Players who type don't walk. Escape closes only the console, and Start does nothing.
    auto walks = [&] { return host.Do([] { return Player::Local()->GameplayInput()->map.IsEnabled(); }); };
    CHECK(!walks());
    TakePicture(crew, host, "console");
    host.Press("start"), host.Press("start", false);
    crew.Run(0.2);
    CHECK(host.Do(&ConsoleWindow::IsOpen));
    CHECK(!host.Do(&GameMenu::IsOpen));
    host.Tap(Key::Escape);
    crew.Run(0.2);
    CHECK(!host.Do(&ConsoleWindow::IsOpen));
    CHECK(!host.Do(&GameMenu::IsOpen));
    CHECK(walks());

    // A command lets the view fly off and come back, which must not cost players their legs.
    for (bool flies : {true, false}) {
        // The same command switches the camera on in the first pass and off in the second. With
        // the console closed, walking returns only after the second.
        open();
        type("freecam");
        CHECK(host.Do(&FreeCam::Active) == flies);
        CHECK(!walks());
        host.Tap(Key::Escape);
        crew.Run(0.2);
        CHECK(walks() == !flies);
    }
}
