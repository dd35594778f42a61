// A run stays ranked as long as its two files match.
#include "game/save/RunRecord.h"

#include "game/player/testing/PlayerCrew.h"
#include "game/save/SaveFile.h"
#include "game/save/SaveManager.h"
#include "game/save/testing/KeptWorld.h"

#include <doctest/doctest.h>

#include <filesystem>

namespace {
struct KeptRun : KeptFiles {
    std::string Path() const { return folder / "world_slot0.run"; }
};

RunRecord RecordOf(PlayerCrew& crew) {
    return crew.Host().Do([] { return *RunRecord::Current(); });
}

// The run as seen by a program that continues the slot.
RunRecord Continue() {
    PlayerCrew crew(1);
    crew.RunUntil([&] { return !crew.Host().Do(&SaveManager::LoadInProgress); }, 60);
    return RecordOf(crew);
}
}

TEST_CASE("a run is identified by its record, and doubts about it remain" * doctest::test_suite("runs")) {
    KeptRun kept;
    std::string id;
    {
        PlayerCrew crew(2);
        CHECK_FALSE(std::filesystem::exists(kept.Path())); // there is no world yet
        Save(crew);
        id = RecordOf(crew).runId;
    }
    RunRecord run = Continue();
    CHECK(run.runId == id);
    CHECK(run.maxCrew == 2);
    CHECK(run.ranked);

    {
        Peer peer{{}};
        Peer::Scope scope(peer);
        SaveFile::Current().Write(kept.Path(), ToJson(RunRecord{.runId = "another"}), 0);
    }
    CHECK(Continue().unrankedReason == "run record doesn't match the save");
    CHECK(Continue().unrankedReason == "run record doesn't match the save");

    std::filesystem::remove(kept.Path());
    run = Continue();
    CHECK(run.runId == id);
    CHECK(run.unrankedReason == "run record missing");

    std::filesystem::resize_file(kept.Path(), 40);
    CHECK(Continue().unrankedReason.starts_with("run record unreadable ("));
}
