// Pictures to look at, as PNGs in the folder named by EGGSHIFT_PICTURES; without it, nothing happens. Each one costs
// the session a frame.
#pragma once

#include "engine/objects/GameObject.h"
#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "engine/render/Picture.h"
#include "engine/render/Screen.h"
#include "game/player/testing/PlayerCrew.h"

// What a member sees.
template <class Member>
void TakePicture(Crew<Member>& crew, Member& member, const std::string& name) {
    const char* folder = getenv("EGGSHIFT_PICTURES");
    if (!folder) return;
    member.Do([&] {
        Graphics::Open();
        Screen::SaveNextFrame(std::string(folder) + "/" + name + ".png");
    });
    crew.Frame();
    member.Do([] { Graphics::Close(); });
}

// A member's world, seen from one place towards another.
template <class Member>
void TakePicture(Crew<Member>& crew, Member& member, const std::string& name, Vector3 from, Vector3 to) {
    const char* folder = getenv("EGGSHIFT_PICTURES");
    if (!folder) return;
    member.Do([] { Graphics::Open(); }); // before texts draw themselves
    crew.Frame();
    member.Do([&] {
        auto& eye = GameObject::Create("Eye").Add<Viewpoint>();
        eye.transform.SetPosition(from);
        eye.transform.LookAt(to);
        SavePng(RenderPicture(eye, 1280, 720), std::string(folder) + "/" + name + ".png");
        Destroy(eye.gameObject);
        Graphics::Close();
    });
}
