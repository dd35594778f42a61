// What a member of a crew sees, as a PNG in the folder that EGGSHIFT_PICTURES names; without one nothing happens.
#pragma once

#include "engine/render/Graphics.h"
#include "engine/render/Screen.h"
#include "game/player/testing/PlayerCrew.h"

inline void TakePicture(PlayerCrew& crew, PlayingMember& member, const std::string& name) {
    const char* folder = getenv("EGGSHIFT_PICTURES");
    if (!folder) return;
    member.Do([&] {
        Graphics::Open();
        Screen::SaveNextFrame(std::string(folder) + "/" + name + ".png");
    });
    crew.Frame();
    member.Do([] { Graphics::Close(); });
}
