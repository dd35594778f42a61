#include "game/devtools/RagdollRuntimeDiagnostic.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Scene.h"

#include <doctest/doctest.h>

TEST_CASE("a body reports how well it follows its animation") {
    Peer peer({.name = "ragdoll"});
    Peer::Scope scope(peer);
    std::vector<std::string> reports;
    LogListener listener([&](LogLevel, std::string_view line) {
        if (line.starts_with("=== RAGDOLL")) reports.emplace_back(line);
    });
    Scenes::Load("Demos/Crew");
    auto metresOff = [](const std::string& report) { // of the hips
        size_t at = report.find("\nHips ");
        REQUIRE(at != report.npos);
        for (int column = 0; column < 6; ++column) at = report.find('|', at) + 1;
        return std::strtof(&report[at], nullptr);
    };
    for (int frame = 0; frame < 220; ++frame) peer.Frame(0.02);
    REQUIRE(reports.size() == 3); // at 0, 2 and 4 seconds
    CHECK(reports[0].ends_with("\n=== END ==="));
    CHECK(metresOff(reports[1]) > 0.3f); // it is limp instead of standing
    CHECK(metresOff(reports[2]) < 0.3f);

    GameObject& stranger = GameObject::Create("Stranger");
    stranger.Add<RagdollRuntimeDiagnostic>();
    peer.Frame(0.02);
    CHECK(reports.back().ends_with("RagdollAnimator: MISSING\nBindings: MISSING\nAnimator: MISSING\n"));
}
