// A run stays ranked as long as its two files match.
#include "game/save/RunRecord.h"

#include "engine/testing/TemporaryFolder.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/save/SaveFile.h"
#include "game/save/SaveManager.h"

#include <doctest/doctest.h>

#include <filesystem>

namespace {
struct KeptFiles {
    TemporaryFolder folder{"runs"};
    KeptFiles() { CrewMember::hostFolder = folder.path; }
    ~KeptFiles() { CrewMember::hostFolder.clear(); }
    std::string Run() const { return folder / "world_slot0.run"; }
};

RunRecord RecordOf(PlayerCrew& crew) {
    return crew.Host().Do([] { return *RunRecord::Current(); });
}

void Save(PlayerCrew& crew) {
    auto isBusy = [&] { return crew.Host().Do([] { return SaveManager::Instance()->IsSaving(); }); };
    crew.RunUntil([&] { return !isBusy(); }, 30);
    crew.Host().Do([] { SaveManager::Instance()->SaveCheckpoint(); });
    crew.RunUntil([&] { return !isBusy(); }, 30);
}

// The run as seen by a program that continues the slot.
RunRecord Continue() {
    PlayerCrew crew(1);
    crew.RunUntil([&] { return !crew.Host().Do(&SaveManager::LoadInProgress); }, 60);
    return RecordOf(crew);
}
}

TEST_CASE("a run is identified by its record, and doubts about it remain" * doctest::test_suite("runs")) {
    KeptFiles files;
    std::string id;
    {
        PlayerCrew crew(2);
        CHECK_FALSE(std::filesystem::exists(files.Run())); // there is no world yet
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
        SaveFile::Current().Write(files.Run(), ToJson(RunRecord{.runId = "another"}), 0);
    }
    CHECK(Continue().unrankedReason == "run record doesn't match the save");
    CHECK(Continue().unrankedReason == "run record doesn't match the save");

    std::filesystem::remove(files.Run());
    run = Continue();
    CHECK(run.runId == id);
    CHECK(run.unrankedReason == "run record missing");

    std::filesystem::resize_file(files.Run(), 40);
    CHECK(Continue().unrankedReason.starts_with("run record unreadable ("));
}
