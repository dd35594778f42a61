#include "game/computer/testing/Desk.h"

#include "engine/net/NetworkClock.h"
#include "engine/render/Camera.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/facility/BadgeReader.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"

ComputerStation& Desk::Station(PlayingMember& member) {
    return member.Do([&]() -> ComputerStation& {
        for (ComputerStation* station : GameObject::FindAll<ComputerStation>())
            if (station->gameObject.id == _id) return *station;
        throw std::runtime_error("there is no computer '" + _id + "'");
    });
}

void Desk::SignIn(PlayingMember& member) {
    PlayingMember& host = _crew.Host();
    int index = member.Do([&] { return member.Player()->index.Get(); });
    host.Do([&] { Station(host).GetBadgeReader()->ServerInsertBadge(*host.Body(index), Network::Time()); });
    _crew.Run(1);
}

void Desk::SitDown(PlayingMember& member) {
    member.Do([&] { Station(member).RequestEnter(*member.Body()); });
    _crew.Run(1);
}

void Desk::StandUp(PlayingMember& member) {
    member.Do([&] { member.Body()->RequestExitStation(); });
    _crew.Run(1);
}

Vector2 Desk::WayTo(const ComputerStation& station, const Camera& eyes, RectTransform& element) {
    Vector3 corners[4];
    element.WorldCorners(corners);
    Vector3 to = eyes.WorldToScreen((corners[0] + corners[2]) / 2),
            from = eyes.WorldToScreen(station.CursorWorldPosition());
    return {to.x - from.x, to.y - from.y};
}

void Desk::PointAt(PlayingMember& member, const std::string& element) {
    for (int tries = 0; tries < 20; ++tries) {
        Vector2 way = member.Do([&] {
            const ComputerStation& station = Station(member);
            for (RectTransform* rect : station.gameObject.GetAllInChildren<RectTransform>())
                if (rect->gameObject.name == element)
                    return WayTo(station, *member.Body()->ViewCamera(), *rect);
            throw std::runtime_error("there is no element '" + element + "' on the screen");
        });
        if (way.Length() < 1) return;
        member.MoveMouse(way);
        _crew.Frame();
    }
}

void Desk::Click(PlayingMember& member, const std::string& element) {
    PointAt(member, element);
    member.HoldButton();
    _crew.Frame();
    member.HoldButton("leftButton", false);
    _crew.Frame();
    _crew.Run(0.3);
}
