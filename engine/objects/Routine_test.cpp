/*
 * Runs routines on a worker in a peer whose frames are stepped by hand, and compares the text they
 * append to a shared log. Because everything goes into one string, a check covers the order of
 * events as well as whether they happened. Each case builds its own Workshop, so routines and
 * counts don't carry over. Lambdas that capture are kept in named locals: a coroutine refers to
 * its lambda object instead of copying it, so the lambda has to outlive the routine.
 */
#include "engine/objects/Routine.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"

#include <doctest/doctest.h>

namespace {
class Worker : public Component {
    COMPONENT(Worker, Component);
};
COMPONENT_CLASS(Worker) {}

struct Workshop {
    // Members are initialised in this order: the peer exists and its scope is open before the
    // worker is created.
    Peer peer{{}};
    Peer::Scope scope{peer};
    Worker& worker = GameObject::Create("worker").Add<Worker>();
    std::string log;

    // A step of 0.1 is below Time::MaxDelta, so it isn't capped.
    void Frames(int count) {
        while (count-- > 0) peer.Frame(0.1);
    }
};

// Notes when a routine's locals are destroyed.
struct Goodbye {
    std::string& log;
    ~Goodbye() { log += "bye "; }
};
}

// What a routine can take: a mistake here would compile, and read freed memory later.
static_assert(IsSafeInRoutine<std::string>::value && IsSafeInRoutine<std::string&>::value);
static_assert(IsSafeInRoutine<const Worker&>::value);
static_assert(!IsSafeInRoutine<const std::string&>::value && !IsSafeInRoutine<std::string&&>::value);
// std::function is a complete type and no component, so it is refused, while the const reference
// to a lambda's own object passes because that type is still incomplete.
static_assert(!IsSafeInRoutine<const std::function<void()>&>::value);

TEST_CASE("a routine runs to its first wait at once and continues when each wait is over") {
    Workshop shop;
    bool open = false;
    auto work = [&]() -> Routine {
        shop.log += "start ";
        co_await NextFrame{};
        shop.log += "frame ";
        // The wait begins in the first frame. Two more frames make 0.2, which is too short; the
        // third makes 0.3 and ends it.
        co_await Seconds{0.25};
        shop.log += "seconds ";
        co_await Until{[&] { return open; }};
        co_await Until{[&] { return open; }}; // already true: no wait
        shop.log += "open ";
    };
    RoutineHandle handle = shop.worker.StartRoutine(work());
    CHECK(shop.log == "start ");
    shop.Frames(1);
    CHECK(shop.log == "start frame ");
    shop.Frames(2);
    CHECK(shop.log == "start frame ");
    shop.Frames(1);
    CHECK(shop.log == "start frame seconds ");
    shop.Frames(5);
    open = true;
    shop.Frames(1);
    CHECK(shop.log == "start frame seconds open ");
    CHECK(!handle.IsRunning());
    CHECK(Routines::Count() == 0);
}

TEST_CASE("a part ends in its caller's frame and stops with it; a separate routine lives on") {
    Workshop shop;
    // The name is read after a wait, so it has to be a copy inside the routine.
    auto part = [&](std::string name) -> Routine {
        Goodbye goodbye{shop.log};
        co_await NextFrame{};
        shop.log += name + " ";
        co_await NextFrame{};
    };
    RoutineHandle own = shop.worker.StartRoutine(part("own"));
    auto caller = [&]() -> Routine {
        co_await part("first");
        shop.log += "then ";
        co_await part("second");
    };
    RoutineHandle calling = shop.worker.StartRoutine(caller());
    auto waiter = [&]() -> Routine {
        co_await own;
        shop.log += "own ended ";
    };
    RoutineHandle waiting = shop.worker.StartRoutine(waiter());
    shop.Frames(2);
    // Frame 1 logs "own first ". In frame 2 both parts end, and the caller goes straight on to
    // "then " and starts its second part. The waiter comes last, still in the same frame.
    CHECK(shop.log == "own first bye bye then own ended ");
    shop.log.clear();
    // The second part is held by the suspended caller, so destroying the caller destroys it too.
    // It was at its first wait, hence "bye " without its name.
    calling.Stop();
    CHECK(shop.log == "bye ");
    CHECK(!waiting.IsRunning());
}

TEST_CASE("routines end when their object becomes inactive, but not when their component is disabled") {
    Workshop shop;
    auto forever = [&]() -> Routine {
        Goodbye goodbye{shop.log};
        for (;;) co_await NextFrame{};
    };
    shop.worker.StartRoutine(forever());
    shop.worker.SetEnabled(false);
    shop.Frames(2);
    CHECK(shop.log == "");
    shop.worker.gameObject.SetActive(false);
    // The locals are gone as soon as SetActive returns; no frame is needed.
    CHECK(shop.log == "bye ");

    LogListener listener([&](LogLevel, std::string_view text) { shop.log += text; });
    CHECK(!shop.worker.StartRoutine(forever()).IsRunning());
    CHECK(shop.log.ends_with("a routine cannot start on 'worker', which is inactive"));
}

TEST_CASE("a routine can stop itself, and an error ends only the one it happens in") {
    Workshop shop;
    auto selfish = [&]() -> Routine {
        Goodbye goodbye{shop.log};
        co_await NextFrame{};
        // The routine is running here, so it goes on to the next co_await, and only then are its
        // locals destroyed.
        shop.worker.StopRoutines();
        shop.log += "still here ";
        co_await NextFrame{};
        shop.log += "never ";
    };
    auto failing = [&]() -> Routine {
        co_await NextFrame{};
        throw std::runtime_error("out of eggs");
    };
    auto careful = [&]() -> Routine {
        try {
            // The part's exception is stored in its promise and rethrown by this co_await, so it
            // can be caught here and never reaches the log as a failure.
            co_await failing();
        } catch (const std::exception& error) {
            shop.log += error.what();
        }
    };
    shop.worker.StartRoutine(selfish());
    shop.Frames(2);
    CHECK(shop.log == "still here bye ");
    shop.log.clear();

    LogListener listener([&](LogLevel, std::string_view text) { shop.log += fmt::format("({})", text); });
    shop.worker.StartRoutine(careful());
    shop.worker.StartRoutine(failing());
    shop.Frames(1);
    CHECK(shop.log == "out of eggs([game] Worker.routine on 'worker' failed: out of eggs)");

    shop.log.clear();
    Ref<Worker> gone;
    auto waiting = [&]() -> Routine {
        int asked = 0;
        // The first check happens in await_ready and stops at asked > 1. The second, a frame
        // later, reads the empty reference; that error ends the routine as if thrown at this line.
        co_await Until{[&] { return ++asked > 1 && gone->IsActive(); }};
        shop.log += "never ";
    };
    shop.worker.StartRoutine(waiting());
    shop.Frames(2);
    CHECK(shop.log.starts_with("([game] Worker.routine on 'worker' failed: a reference to"));
    CHECK(Routines::Count() == 0);

    shop.log.clear();
    auto hopeless = [&]() -> Routine {
        Goodbye goodbye{shop.log};
        int asked = 0;
        co_await Until{[&] {
            // The condition and its counter live in the routine that is being stopped, so they
            // must survive until the call returns: "2 " is logged before "bye ".
            if (++asked == 2) shop.worker.StopRoutines();
            shop.log += std::to_string(asked) + " ";
            return false;
        }};
    };
    shop.worker.StartRoutine(hopeless());
    shop.Frames(2);
    CHECK(shop.log == "1 2 bye ");

    // Starting them endlessly can't fill the memory, and others' routines continue.
    auto endless = []() -> Routine {
        for (;;) co_await NextFrame{};
    };
    for (int i = 0; i < 5000; ++i) shop.worker.StartRoutine(endless());
    CHECK(Routines::Count() == 1000);
    // The limit of 1000 isn't shared by the whole peer: another object's worker can still start
    // one.
    CHECK(GameObject::Create("other").Add<Worker>().StartRoutine(endless()).IsRunning());
    shop.worker.StopRoutines();
    CHECK(shop.worker.StartRoutine(endless()).IsRunning());
}
