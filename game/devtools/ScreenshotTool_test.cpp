#include "game/devtools/ScreenshotTool.h"

#include "engine/input/Input.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Graphics.h"
#include "engine/render/Image.h"
#include "engine/render/Screen.h"
#include "engine/testing/TemporaryFolder.h"

#include <doctest/doctest.h>

TEST_CASE("F11 saves a picture of the screen") {
    TemporaryFolder folder{"screenshots"};
    Peer peer({.name = "player", .dataFolder = folder.path});
    Peer::Scope scope(peer);
    Graphics::Open();
    Screen::SetSize(64, 36);
    InputDevice& keyboard = Input::Current().Add("Keyboard");
    GameObject::Create("Tools").Add<ScreenshotTool>();
    for (bool down : {true, false}) {
        keyboard.Set(Key::F11, down);
        for (int frame = 0; frame < 3; ++frame) peer.Frame(0.02);
    }
    int pictures = 0;
    for (const auto& file : std::filesystem::directory_iterator(folder / "Screenshots")) {
        Image image;
        CHECK(LoadPng(image, file.path()));
        CHECK(image.width == 64);
        ++pictures;
    }
    CHECK(pictures == 1);
    Graphics::Close();
}
