// Walks through the facility as players do: with real keys and sticks, looking where they are going.
#include "engine/navigation/Navigation.h"
#include "engine/navigation/NavigationSurface.h"
#include "engine/objects/GameObject.h"
#include "engine/render/Camera.h"
#include "game/facility/testing/Doors.h"
#include "game/player/Player.h"
#include "game/player/camera/PlayerCamera.h"
#include "game/player/motor/GroundLayers.h"
#include "game/player/motor/Ladder.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

namespace {

// The paths between rooms for somebody as tall as a player; the scene's own are for robots.
void LearnTheWays() {
    Navigation::SetMesh(
        NavigationMesh::Build(NavigationSurface::Gather(GroundLayers()),
                              {.agentRadius = 0.35f, .agentHeight = 1.8f, .stepHeight = 0.3f}));
}

struct Place {
    const char* name;
    Vector3 point;
};

class Visitor {
public:
    Visitor(PlayerCrew& crew, bool withGamepad) : _crew(crew), _me(crew.Host()), _withGamepad(withGamepad) {}

    // Whether the player gets there in reasonable time.
    bool GoesTo(Vector3 place) {
        NavigationPath path;
        Vector3 from = Position();
        _me.Do([&] { Navigation::FindPath(from, place, NavigationMesh::AllAreas, path); });
        if (path.status != NavigationPath::Complete) {
            FAIL_CHECK("no way leads there: floor is missing in a doorway, or something stands before it");
            return false;
        }
        double end = _crew.Now() + double(path.Length()) / 3 + 3;
        for (size_t corner = 1; corner < path.corners.size();) {
            Vector3 way = path.corners[corner] - Position();
            way.y = 0;
            if (way.Length() < 0.2f) {
                ++corner;
                continue;
            }
            if (_crew.Now() > end) return false;
            bool ahead = Abs(LookAlong(way)) < 20;
            Walk(ahead);
            Frame(ahead);
        }
        Walk(false);
        return true;
    }

    Vector3 Position() {
        return _me.Do([] { return Player::Local()->transform.Position(); });
    }
    float roughest = 0; // the greatest change in the eyes' speed from frame to frame while walking ahead

private:
    void Walk(bool walks) {
        if (_withGamepad)
            _me.Tilt("leftStick", {0, walks ? 1.0f : 0.0f});
        else
            _me.Hold(Key::W, walks);
    }
    float LookAlong(Vector3 way) {
        float turn = _me.Do([&] {
            Vector3 view = Camera::PlayerView()->transform.Forward();
            return DeltaAngle(Atan2(view.x, view.z) * RadToDeg, Atan2(way.x, way.z) * RadToDeg);
        });
        if (_withGamepad)
            _me.Tilt("rightStick", {Sign(turn) * Sqrt(Min(Abs(turn) / 30, 1)), 0});
        else
            _me.MoveMouse({turn * 4, 0});
        return turn;
    }
    void Frame(bool ahead) {
        _crew.Frame();
        Vector3 eyes = _me.Do([] { return Camera::PlayerView()->transform.Position(); });
        Vector3 speed = (eyes - _eyes) / float(_crew.frameSeconds);
        _ahead = ahead ? _ahead + 1 : 0;
        if (_ahead > 10) roughest = Max(roughest, Distance(speed, _speed));
        _eyes = eyes;
        _speed = speed;
    }

    PlayerCrew& _crew;
    PlayingMember& _me;
    bool _withGamepad;
    Vector3 _eyes, _speed;
    int _ahead = 0; // for this many frames
};
}

TEST_CASE("players can walk through every room, with keyboard and mouse or with a gamepad") {
    Place places[] = {
        {"lobby", {0, 0, -23}},       {"quarters", {7.6f, 0, -25.7f}}, {"hall", {0, 0, -16}},
        {"pit", {0, -1.5f, -8}},      {"gallery", {16.7f, 6, 0}},      {"shop", {-14.3f, 0, -24}},
        {"archive", {14.3f, 0, -21}}, {"vault", {14.3f, 0, -26}},      {"break room", {22, 0, -4}},
        {"arcade", {25, 0, -12}},     {"office", {22, 0, 4}},          {"garage", {-24, 0, -3}},
        {"depot", {-12.6f, 0, 24}},   {"plant room", {13, 0, 21}},     {"lab", {0, 0, 24}},
        {"tunnel", {-22, 0, 12}}};
    for (bool withGamepad : {false, true}) {
        PlayerCrew crew(1);
        crew.Run(0.5);
        crew.Host().Do(&TakeDoorsOut);
        crew.Host().Do(&LearnTheWays);
        Visitor visitor(crew, withGamepad);
        for (auto [name, point] : places) {
            std::string what = std::string(name) + (withGamepad ? " with a gamepad" : "");
            INFO(what);
            CHECK(visitor.GoesTo(point));
            CHECK(Distance(visitor.Position(), point) < 1);
        }
        CHECK(visitor.roughest < 1.6f);
    }
}

TEST_CASE("each ladder leads up, and players who walk on at the top don't fall") {
    PlayerCrew crew(1);
    PlayingMember& me = crew.Host();
    crew.Run(0.5);
    std::vector<Ladder*> ladders = me.Do([] { return GameObject::FindAll<Ladder>(); });
    std::erase_if(ladders, [](const Ladder* ladder) { return ladder->gameObject.name == "LowerClimb"; });
    CHECK(ladders.size() >= 4); // two to the gallery, and one on each tower
    for (const Ladder* ladder : ladders) {
        const bool isTowers = ladder->gameObject.name == "UpperClimb";
        me.Do([&] {
            Vector3 foot = ladder->transform.Position() + ladder->FaceNormal() * (isTowers ? 0.6f : 1);
            Player::Local()->GetCharacter()->SetPositionAndRotation({foot.x, isTowers ? 1.55f : 0, foot.z},
                                                                    {}, true);
            Vector3 inward = -ladder->FaceNormal();
            Player::Local()->GetCamera()->SetEulerAngles({0, Atan2(inward.x, inward.z) * RadToDeg, 0});
        });
        me.Hold(Key::W);
        crew.Run(5);
        me.Release(Key::W);
        crew.Run(0.5);
        float height = me.Do([] { return Player::Local()->transform.Position().y; });
        CHECK(height == doctest::Approx(isTowers ? 4.5f : 6).epsilon(0.01));
    }
}
