// Members of a crew at one of the facility's computers, for tests of apps:
//
//     Desk desk(crew, "item-shop");
//     auto* app = desk.Open<MyApp>("Prefabs/Computer/MyApp"); // the host's; On<MyApp>(guest) is that guest's
//     desk.SignIn(guest);
//     desk.SitDown(guest);
//     desk.Click(guest, "Buy"); // moves the mouse to the element of that name, and presses its button
#pragma once

#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "game/computer/ComputerStation.h"
#include "game/player/testing/PlayerCrew.h"

class Camera;
class RectTransform;

class Desk {
public:
    Desk(PlayerCrew& crew, std::string id) : _crew(crew), _id(std::move(id)) {}

    ComputerStation& Station(PlayingMember& member);
    template <class App>
    App* On(PlayingMember& member) { // null while it isn't there
        return member.Do([&] { return Station(member).gameObject.template GetInChildren<App>(); });
    }
    template <class App>
    App* Open(const char* path, int difficulty = 1) {
        _crew.Host().Do([&] {
            Station(_crew.Host()).SpawnApp(Assets::LoadTemplate(path)->template Get<App>(), difficulty);
        });
        _crew.Run(1);
        return On<App>(_crew.Host());
    }

    void SignIn(PlayingMember& member); // with the member's badge
    void SitDown(PlayingMember& member);
    void StandUp(PlayingMember& member);
    // An element can be named with its parent, "Tubes/Slider"; `place` is in shares from its bottom left.
    void PointAt(PlayingMember& member, const std::string& element, Vector2 place = {0.5f, 0.5f});
    void Click(PlayingMember& member, const std::string& element, Vector2 place = {0.5f, 0.5f});

    // How far the mouse must move the pointer to reach that element, as seen on the screen.
    static Vector2 WayTo(const ComputerStation& station, const Camera& eyes, RectTransform& element,
                         Vector2 place = {0.5f, 0.5f});

private:
    PlayerCrew& _crew;
    std::string _id;
};
