#include "game/computer/testing/Desk.h"

#include "engine/net/NetworkClock.h"
#include "engine/render/Camera.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/facility/BadgeReader.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"

ComputerStation& Desk::Station(PlayingMember& member) {
    return member.Do([&]() -> ComputerStation& {
        if (GameObject* station = GameObject::FindById(_id)) return *station->Get<ComputerStation>();
        throw std::runtime_error("there is no computer '" + _id + "'");
    });
}

void Desk::SignIn(PlayingMember& member) {
    PlayingMember& host = _crew.Host();
    int index = member.Do([&] { return member.Player()->index.Get(); });
    host.Do([&] { Station(host).GetBadgeReader()->ServerInsertBadge(*host.Body(index), Network::Time()); });
    _crew.Run(1);
}

void Desk::SitDown(PlayingMember& member) { _crew.SitDown(member, Station(member)); }

void Desk::StandUp(PlayingMember& member) {
    member.Do([&] { member.Body()->RequestExitStation(); });
    _crew.Run(1);
}

Vector2 Desk::WayTo(const ComputerStation& station, const Camera& eyes, RectTransform& element,
                    Vector2 place) {
    Vector3 corners[4];
    element.WorldCorners(corners);
    Vector3 to = eyes.WorldToScreen(corners[0] + (corners[3] - corners[0]) * place.x +
                                    (corners[1] - corners[0]) * place.y),
            from = eyes.WorldToScreen(station.CursorWorldPosition());
    return {to.x - from.x, to.y - from.y};
}

void Desk::PointAt(PlayingMember& member, const std::string& element, Vector2 place) {
    size_t top = element.find('/');
    for (int tries = 0; tries < 20; ++tries) {
        Vector2 way = member.Do([&] {
            const ComputerStation& station = Station(member);
            for (RectTransform* rect : station.gameObject.GetAllInChildren<RectTransform>()) {
                if (rect->gameObject.name != element.substr(0, top)) continue;
                if (top != std::string::npos)
                    rect = rect->transform.FindChild(&element[top + 1])->gameObject.Get<RectTransform>();
                return WayTo(station, *member.Body()->ViewCamera(), *rect, place);
            }
            throw std::runtime_error("there is no element '" + element + "' on the screen");
        });
        if (way.Length() < 1) return;
        member.MoveMouse(way);
        _crew.Frame();
    }
}

void Desk::Click(PlayingMember& member, const std::string& element, Vector2 place) {
    PointAt(member, element, place);
    member.HoldButton();
    _crew.Frame();
    member.HoldButton("leftButton", false);
    _crew.Frame();
    _crew.Run(0.3);
}
