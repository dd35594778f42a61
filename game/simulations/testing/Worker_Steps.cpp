#include "engine/navigation/Navigation.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Physics.h"
#include "game/player/Player.h"
#include "game/player/motor/GroundLayers.h"
#include "game/simulations/testing/Worker.h"
#include "game/simulations/testing/chores/Skills.h"

// Jumps over whatever holds it back.
Routine Worker::StepTo(Vector3 place, bool& isThere) {
    if (Navigation::Sample(Feet(), 1)) _footholds = {Feet()};
    Vector3 last = Feet();
    double lastMoved = Time::Now();
    constexpr int MostJumps = 4;
    int jumps = 0;
    isThere = false;
    for (double end = Time::Now() + 5; Time::Now() < end && IsFit() && !isThere && jumps < MostJumps;) {
        Vector3 way = place - Feet();
        way.y = 0;
        bool isAbove = way.Length() < 0.25f;
        isThere = isAbove && Feet().y > place.y - 1; // otherwise it has fallen
        if (isAbove) break;
        Hold(Key::W, TurnTo(Eyes() + way) < 15);
        if (Distance(Feet(), last) > 0.15f) last = Feet(), lastMoved = Time::Now();
        if (Time::Now() > lastMoved + 0.3) {
            ++jumps;
            co_await HoldFor(Key::Space, 0.4); // as high as it can
            lastMoved = Time::Now();
        }
        co_await NextFrame{};
    }
    Hold(Key::W, false);
    if (isThere) _footholds.push_back(place);
}

// On the way that led up, or over an edge. After a fall from high up, the worker lies there for a while.
Routine Worker::ComeDown() {
    if (_comesDown) co_return; // and looks for a tool to dig its way out
    struct Mark {
        bool& is;
        ~Mark() { is = false; }
    } mark{_comesDown = true};
    auto isDown = [this] { return Navigation::Sample(Feet(), 1).has_value(); };
    constexpr double Patience = 30;
    std::vector<Vector3> way = std::exchange(_footholds, {});
    for (double end = Time::Now() + Patience; Time::Now() < end && !way.empty() && IsFit() && !isDown();) {
        // The oldest one within a step or two, otherwise the last
        auto next = std::ranges::find_if(way, [this](Vector3 each) {
            return Distance(each, Feet()) < 1.4f &&
                   !Physics::Linecast(Eyes(), each + Vector3(0, 0.5f, 0), GroundLayers());
        });
        if (next == way.end()) --next;
        Vector3 place = *next;
        way.erase(next, way.end());
        bool isThere = false;
        if (Distance(Feet(), place) < 4) co_await StepTo(place, isThere);
    }
    _footholds.clear();
    if (IsInFlesh(*this)) co_await LeaveEgg(*this);
    if (IsInFlesh(*this)) Player::Local()->Unstuck(); // the menu has a way out
    constexpr float Step = 1, Edge = 4;
    float height = Feet().y;
    for (int tries = 0; tries < 8 && IsFit() && Feet().y > height - Step && !isDown(); ++tries) {
        Vector3 aside = Quaternion::Euler(0, float(tries) * 135, 0).Forward() * Edge;
        auto ground = Navigation::Sample(Feet() + aside - Vector3(0, 3, 0), 3.5f);
        if (!ground || ground->y > height - Step) continue;
        for (double end = Time::Now() + 2.5; Time::Now() < end && IsFit() && Feet().y > height - Step;) {
            TurnTo({ground->x, Eyes().y, ground->z});
            Hold(Key::W);
            co_await NextFrame{};
        }
        Hold(Key::W, false);
    }
    co_await Until{[this] { return IsFit(); }};
}
