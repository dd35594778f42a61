// Leaving another player's world takes it down. If that crashes the program, it restarts.
#include "engine/base/CrashNote.h"
#include "engine/base/Lifeline.h"
#include "engine/net/NetworkManager.h"
#include "engine/net/testing/RealTimeMember.h"
#include "engine/net/testing/TestContent.h"
#include "engine/objects/GameObject.h"
#include "engine/testing/OwnProcess.h"

#include <csignal>
#include <cstdlib>
#include <doctest/doctest.h>

namespace {

// Checks the way back with three test cases. The last one runs the first in a process of its own,
// where a client's world holds a Trap that raises SIGSEGV when destroyed. The restarted program
// runs the second, whose exit status CameBack is what the last one waits for.
constexpr int CameBack = 41;

class Trap : public Component {
    COMPONENT(Trap, Component);
    void OnDestroy() override { std::raise(SIGSEGV); }
};
COMPONENT_CLASS(Trap) {}
}

// Both run in processes of their own.
TEST_CASE("(a guest leaves a trap)" * doctest::skip()) {
    LeaveCrashNote("/dev/null");
    // The restarted program runs just one test, and needs --no-skip because that test is marked
    // skip.
    Lifeline::Prepare({"--no-skip", "--test-case=(a guest who came back)"});
    Crew<RealTimeMember> crew(2, std::getenv("CONTENT"));
    crew[1].Do([] {
        GameObject::Create("Trap").Add<Trap>();
        NetworkManager::Instance().offlineScene = "Menu";
    });
    crew[1].Frame(crew.frameSeconds);
    crew[1].Do([] { NetworkManager::Instance().StopClient(); });
    crew[1].Frame(crew.frameSeconds);
}
// Exits at once, so that doctest can't replace the status with its own.
TEST_CASE("(a guest who came back)" * doctest::skip()) { std::_Exit(CameBack); }

TEST_CASE("a guest comes back, even if taking down the host's world crashes the program") {
    TestContent content{{"Scenes/Menu", R"({"objects": []})"}};
    CHECK(RunInOwnProcess("(a guest leaves a trap)", "CONTENT=" + content.path) == CameBack);
}
