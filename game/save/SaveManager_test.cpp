// A world that is kept: worked in, saved, continued by another program, and saved again.
#include "game/save/SaveManager.h"

#include "engine/data/Json.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/testing/TemporaryFolder.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/economy/FinanceManager.h"
#include "game/facility/BedRecord.h"
#include "game/facility/BoardedDoor.h"
#include "game/facility/GarageTerminal.h"
#include "game/facility/WhiteboardSync.h"
#include "game/save/SaveFile.h"
#include "game/save/SaveSlots.h"
#include "game/session/JoinSync.h"
#include "game/session/testing/SessionCrew.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/EggShellSync.h"
#include "game/terrain/EggTerrainSync.h"

#include <doctest/doctest.h>

namespace {
struct KeptFiles {
    TemporaryFolder folder{"worlds"};
    KeptFiles() { CrewMember::hostFolder = folder.path; }
    ~KeptFiles() { CrewMember::hostFolder.clear(); }
};

bool IsMade(SessionMember& member) {
    return member.Do([] {
        for (GeneratedPart* part : GameObject::FindAll<GeneratedPart>())
            if (!part->IsInitialized()) return false;
        return !SaveManager::LoadInProgress();
    });
}

bool Save(SessionCrew& crew) {
    crew.Host().Do([] { SaveManager::Instance()->SaveCheckpoint(); });
    crew.RunUntil([&] { return !crew.Host().Do([] { return SaveManager::Instance()->IsSaving(); }); }, 30);
    return crew.Host().Do([] { return SaveManager::Instance()->HasSaved(); });
}

std::string ReadWorld(SessionCrew& crew) {
    return crew.Host().Do([] { return SaveFile::Current().Read(SaveSlots::WorldPath(0), 0).json; });
}

void Work(SessionMember& member) {
    member.Do([] {
        Random random(5);
        auto& shell = *GameObject::Find<EggShellManager>();
        auto& sync = *GameObject::Find<EggShellSync>();
        auto& flesh = *GameObject::Find<EggTerrainSync>();
        for (int i = 0; i < 60; ++i) {
            std::vector<int> chunks;
            shell.CollectActiveChunkIds(chunks);
            sync.RequestHitChunk(chunks[size_t(random.Int(0, int(chunks.size())))], random.Float(0, 1.5f));
            Vector3 place = flesh.transform.ToWorldPoint(random.OnSphere() * 3);
            flesh.RequestTerraform(place, -1, 0.6f, 0xFF);
        }
        const auto& deposits = GameObject::Find<TerrainDepositManager>()->Deposits();
        for (size_t i = 0; i < deposits.size(); i += 12)
            flesh.ServerCarve({CarvePrimitive::Sphere(deposits[i].localPosition, 0.8f)}, 1);
        FinanceManager::Credit(12345, 777, "Ada", "Reason_Deposit_Payout");
        GameObject::Find<BoardedDoor>()->RequestHitNail(3);
        GameObject::Find<GarageTerminal>()->ServerForceUnlock();
        GameObject::Find<WhiteboardSync>()->RequestDraw({{{40, 30}, 9, 5}});
        BedRecord::ServerRecordNight();
    });
}
}

TEST_CASE("a world is continued as it was left, and saves the same again") {
    KeptFiles files;
    std::string first;
    {
        SessionCrew crew(1);
        crew.RunUntil([&] { return IsMade(crew.Host()); }, 60);
        CHECK(!crew.Host().Do([] { return SaveManager::Instance()->HasBaseline(); }));
        Work(crew.Host());
        crew.Run(3);
        REQUIRE(Save(crew));
        first = ReadWorld(crew);
        CHECK(crew.Host().Do([] { return SaveSlots::ReadMeta(0)->day; }) == 2);
        CHECK(crew.Host().Do([] { return SaveSlots::ReadMeta(0)->balanceCents; }) >= 777);
    }
    SessionCrew crew(1);
    crew.RunUntil([&] { return IsMade(crew.Host()); }, 60);
    CHECK(crew.Host().Do([] { return SaveManager::Instance()->CurrentDay(); }) == 1);
    CHECK(crew.Host().Do([] { return FinanceManager::GetAccount(12345)->balance; }) == 2777);
    REQUIRE(Save(crew));

    Json before = Json::Parse(first), after = Json::Parse(ReadWorld(crew));
    CHECK(after["dayNumber"].AsInteger() == 2);
    CHECK(before["egg"]["shell"]["operations"].Elements().size() > 15);
    CHECK(before["egg"]["terrain"]["snapshot"]["chunkIndices"].Elements().size() > 5);
    CHECK(before["removedDepositIndices"].Elements().size() > 10);
    CHECK(before["boardedDoors"]["doors"].Elements()[0]["nailHits"].Elements()[3].AsInteger() == 1);
    CHECK(before["bedRecord"]["nights"].AsInteger() == 1);
    REQUIRE(before.GetMembers().size() == after.GetMembers().size());
    for (size_t i = 0; i < before.GetMembers().size(); ++i) {
        auto& [name, value] = before.GetMembers()[i];
        CAPTURE(name);
        CHECK(after.GetMembers()[i].first == name);
        if (name == "dayNumber" || name == "playtest") continue; // time has passed
        if (name == "groundItems") {                             // what nobody touched comes to rest anew
            CHECK(after.GetMembers()[i].second["items"].Elements().size() ==
                  value["items"].Elements().size());
            continue;
        }
        bool isSame = after.GetMembers()[i].second.Dump() == value.Dump();
        CHECK(isSame);
    }
}

TEST_CASE("what cannot be written keeps the last good world, and what cannot be read is kept aside") {
    KeptFiles files;
    SessionCrew crew(1);
    crew.RunUntil([&] { return IsMade(crew.Host()); }, 60);
    REQUIRE(Save(crew));
    std::string good = ReadWorld(crew);

    std::filesystem::create_directory(files.folder / "world_slot0.json.tmp"); // in the way of the next one
    CHECK(!Save(crew));
    CHECK(crew.Host().Logged("[SaveManager] Save failed: "));
    CHECK(ReadWorld(crew) == good);
    CHECK(crew.Host().Do([] { return SaveSlots::ReadMeta(0)->day; }) == 2);
    std::filesystem::remove(files.folder / "world_slot0.json.tmp");

    std::filesystem::resize_file(files.folder / "world_slot0.json", 100);
    SessionCrew next(1);
    next.RunUntil([&] { return IsMade(next.Host()); }, 60);
    CHECK(next.Host().Logged("can't load world_slot0.json: "));
    CHECK(std::filesystem::file_size(files.folder / "world_slot0.json.damaged-1") == 100);
    CHECK(Save(next));
}
