#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/window/Window.h"
#include "game/menus/ConsoleWindow.h"
#include "game/menus/GameMenu.h"
#include "game/player/Player.h"
#include "game/player/testing/TakePicture.h"

#include <doctest/doctest.h>

TEST_CASE("behind an open menu, nobody walks") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.Run(1);
    host.Do([] { Instantiate(*Assets::LoadTemplate("Prefabs/Menus/Console")); });
    auto toggleConsole = [&] {
        host.Hold(Key::LeftCtrl), host.Hold(Key::LeftShift);
        crew.Frame();
        host.Tap(Key::Backquote);
        crew.Frame();
        host.Release(Key::LeftCtrl), host.Release(Key::LeftShift);
        crew.Run(0.1);
    };
    auto isEnabled = [&] {
        return host.Do([] { return Player::Local()->GameplayInput()->map.IsEnabled(); });
    };
    CHECK(isEnabled());
    toggleConsole();
    REQUIRE(host.Do(&ConsoleWindow::IsOpen));
    CHECK(!isEnabled());
    host.Do(&Window::ClickClose); // opens the menu, which says what would be lost
    crew.Run(0.5);
    REQUIRE(host.Do(&GameMenu::IsOpen));
    toggleConsole();
    CHECK(!host.Do(&ConsoleWindow::IsOpen));
    CHECK(host.Do(&GameMenu::IsOpen));
    CHECK(!isEnabled());
    Vector3 feet = host.Do([] { return Player::Local()->WorldPosition(); });
    host.Hold(Key::W);
    crew.Run(1);
    CHECK(Distance(feet, host.Do([] { return Player::Local()->WorldPosition(); })) < 0.01f);
}
