#include "game/hud/LoadingOverlay.h"

#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/ui/canvas/Canvas.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiText.h"
#include "game/hud/AnimatedText.h"
#include "game/notices/LoadingScreen.h"

#include <doctest/doctest.h>

TEST_CASE("the loading screen covers the picture until the world is there, and says what went wrong") {
    Peer peer({});
    Peer::Scope scope(peer);
    peer.Start();
    LoadingOverlay& overlay =
        *Instantiate(*Assets::LoadTemplate("Prefabs/Menus/LoadingOverlay")).Get<LoadingOverlay>();
    LoadingScreen& screen = LoadingScreen::Current();
    auto run = [&](double seconds) {
        for (double t = 0; t < seconds; t += 0.02) {
            peer.Frame(0.02);
            Canvas::UpdateAll(); // as if there were a picture
        }
    };
    auto shows = [&](const char* text) { return *overlay.status->gameObject.Get<UiText>()->text == text; };
    run(0.1);
    CHECK(overlay.group->alpha == 0);

    screen.Show("Loading_World");
    std::string message = screen.Message();
    screen.Show("Loading_World");
    CHECK(screen.Message() != message);
    run(0.1); // its letters grow one after another
    auto widthOf = [](const TextCharacter& letter) { return letter.corners[2].x - letter.corners[0].x; };
    const auto& letters = overlay.message->gameObject.Get<UiText>()->Letters().characters;
    CHECK(widthOf(letters.front()) > 1);
    CHECK(widthOf(letters.back()) < 0.01f);
    screen.SetProgress(0.5f);
    run(1);
    CHECK(overlay.group->alpha == 1);
    CHECK(shows("Turning on the lights…"));
    CHECK(overlay.barFill->fillAmount == doctest::Approx(0.5f).epsilon(0.01));

    screen.Hide();
    run(1);
    CHECK(overlay.group->alpha == 0);

    screen.ShowError("Error_HostLeft");
    run(0.1);
    CHECK(overlay.group->alpha == 1);
    CHECK(shows("The host has left. The shift is over."));
    CHECK(!overlay.bar->IsActive());
    run(7);
    CHECK(overlay.group->alpha == 0);

    screen.ShowError("Error_ConnectFailed"); // 141 letters take longer to read
    run(9);
    CHECK(overlay.group->alpha == 1);
    run(2);
    CHECK(overlay.group->alpha == 0);
}
