/*
 * Checks tweens and delayed calls by running a peer in frames of 0.1 seconds and comparing what
 * the callbacks saw, mostly as a text log. A Peer and its Scope come first in each test, since the
 * list of tweens belongs to the current peer.
 */
#include "engine/objects/Tween.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"

#include <doctest/doctest.h>

namespace {
struct Stage {
    // Members are initialised in this order: the scope needs the peer, and the lamp is created
    // within the scope.
    Peer peer{{}};
    Peer::Scope scope{peer};
    GameObject& lamp = GameObject::Create("lamp");
    std::string log;

    void Frames(int count) {
        while (count-- > 0) peer.Frame(0.1);
    }
    auto Note() {
        return [this](float value) { log += fmt::format("{:.3g} ", value); };
    }
};
}

TEST_CASE("a tween has the start value, then those in between, then the exact end value") {
    Stage stage;
    StartTween(stage.lamp, 2.0f, 5.0f, 0.3f, stage.Note(), {.done = [&] { stage.log += "done "; }});
    CHECK(stage.log == "");
    stage.Frames(5);
    // The frames are at 0, 0.1, 0.2 and 0.3 seconds, so the fourth ends the tween and the fifth
    // adds nothing.
    CHECK(stage.log == "2 3 4 5 done ");

    stage.log.clear();
    StartTween(stage.lamp, Vector3(), Vector3(1, 2, 3), 0,
               [&](Vector3 at) { stage.log += fmt::format("{} ", at.z); });
    StartTween(stage.lamp, 0.0f, 1.0f, 0.2f, stage.Note(), {.pingPong = true});
    stage.Frames(6);
    // A tween of 0 seconds goes straight to its end value. The other has the shares 0, 0.5, 1,
    // 1.5, 2 and 2.5, which fold back to 0, 0.5, 1, 0.5, 0 and 0.5.
    CHECK(stage.log == "3 0 0.5 1 0.5 0 0.5 ");
}

TEST_CASE("colours change evenly") {
    Peer peer{{}};
    Peer::Scope scope(peer);
    Color shown;
    StartTween(GameObject::Create("lamp"), Color(1, 0, 0, 1), Color(0, 0, 1, 1), 1,
               [&](Color color) { shown = color; });
    // The first frame counts as 0, so six frames make half a second.
    for (int i = 0; i < 6; ++i) peer.Frame(0.1);
    CHECK(shown.r == doctest::Approx(0.5f));
    CHECK(shown.b == doctest::Approx(0.5f));
}

TEST_CASE("delays, pauses, cancelling and the owner's end") {
    Stage stage;
    auto call = [&](const char* text) { return [&stage, text] { stage.log += text; }; };
    Tween later = CallLater(stage.lamp, 0.2f, call("later "));
    Tween never = CallLater(stage.lamp, 0.2f, call("never "));
    CallLater(stage.lamp, 0, call("soon "));
    StartTween(stage.lamp, 1.0f, 2.0f, 0.1f, stage.Note(), {.delay = 0.1f, .realTime = true});
    stage.lamp.SetActive(false); // makes no difference
    never.Cancel();
    stage.Frames(1);
    CHECK(stage.log == "soon ");
    Time::SetScale(0);
    // The real-time tween uses up its delay, starts and ends in these frames, while the time of
    // `later` stands still at 0.
    stage.Frames(3);
    CHECK(stage.log == "soon 1 2 ");
    CHECK(later.IsRunning());
    Time::SetScale(1);
    stage.Frames(2);
    CHECK(stage.log == "soon 1 2 later ");
    CHECK(!HasTweens(stage.lamp));

    CallLater(stage.lamp, 0, call("never "));
    CancelTweens(stage.lamp);
    CallLater(stage.lamp, 0.1f, call("never "));
    Destroy(stage.lamp);
    stage.Frames(3);
    CHECK(stage.log == "soon 1 2 later ");

    // Starting them endlessly can't fill the memory, and others' tweens continue.
    GameObject& busy = GameObject::Create("busy");
    for (int i = 0; i < 20'000; ++i) CallLater(busy, 1, [] {});
    // From 10,000 tweens in total, an owner with 1,000 or more gets an empty Tween. The other
    // object has none yet, so its call is accepted.
    CHECK(!CallLater(busy, 1, [] {}).IsRunning());
    CHECK(CallLater(GameObject::Create("other"), 1, [] {}).IsRunning());
}
