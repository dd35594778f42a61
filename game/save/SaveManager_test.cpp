// A world's life: work in it, save it, continue it in another program, and save it again.
#include "game/save/testing/KeptWorld.h"

#include "engine/data/Files.h"
#include "engine/data/Json.h"
#include "engine/math/Random.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/devtools/PlaytestReport.h"
#include "game/devtools/Report.h"
#include "game/economy/FinanceManager.h"
#include "game/facility/Bed.h"
#include "game/facility/BedRecord.h"
#include "game/facility/BoardedDoor.h"
#include "game/facility/WhiteboardSync.h"
#include "game/fleet/garage/GarageTerminal.h"
#include "game/notices/HudWaypoints.h"
#include "game/notices/TipsHistory.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/HatItem.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/HotbarSlots.h"
#include "game/player/items/ItemPickupWaypoint.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerHatWearer.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/puzzles/Keypad.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/scaffold/ScaffoldSync.h"
#include "game/scanner/ScanRevealManager.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/EggShellSync.h"
#include "game/shell/PeeledChunk.h"
#include "game/shop/CoatWardrobeManager.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/terrain/TerrainSpike.h"

#include <csignal>
#include <doctest/doctest.h>
#include <sys/resource.h>

namespace {
// Changes many subsystems at once, so that a save has something to keep in most of its parts. The
// seed decides where shell and terrain are hit, so a second call with another seed makes a world
// that differs from the first. Some amounts and indices here are expected again by the tests, so
// change them together.
void Work(SessionMember& member, uint32_t seed = 5) {
    member.Do([&] {
        Random random(seed);
        auto& shell = *GameObject::Find<EggShellManager>();
        auto& sync = *GameObject::Find<EggShellSync>();
        auto& flesh = *GameObject::Find<EggTerrainSync>();
        for (int i = 0; i < 60; ++i) {
            std::vector<int> chunks;
            // Collected anew for each hit, as an earlier one may have removed a chunk from the
            // list.
            shell.CollectActiveChunkIds(chunks);
            sync.RequestHitChunk(chunks[size_t(random.Int(0, int(chunks.size())))], random.Float(0, 1.5f));
            // The random point is scaled in the terrain's own space and then converted, so it
            // follows the terrain wherever that stands.
            Vector3 place = flesh.transform.ToWorldPoint(random.OnSphere() * 3);
            flesh.RequestTerraform(place, -1, 0.6f, 0xFF);
        }
        const auto& deposits = GameObject::Find<TerrainDepositManager>()->Deposits();
        // Carves around every twelfth deposit, to fill the list of removed deposits that the first
        // test counts.
        for (size_t i = 0; i < deposits.size(); i += 12)
            flesh.ServerCarve({CarvePrimitive::Sphere(deposits[i].localPosition, 0.8f)}, 1);
        FinanceManager::Credit(12345, 777, "Ada", "Reason_Deposit_Payout");
        // The seed picks the nail: 5 hits nail 3, which the first test looks up in the file, and 6
        // hits nail 4.
        GameObject::Find<BoardedDoor>()->RequestHitNail(int(seed) - 2);
        GameObject::Find<GarageTerminal>()->ServerForceUnlock();
        GameObject::Find<Keypad>()->ServerUnlock(true);
        GameObject::Find<WhiteboardSync>()->RequestDraw({{{40, 30}, 9, 5}});
        BedRecord::ServerRecordNight();
        GameObject::Find<ScaffoldSync>()->ServerPlacePreBuilt(PieceType::Pole, {11, 0, 7}, 0, nullptr);
        CoatWardrobeManager::Instance()->ServerBuy(12345, 2);
    });
}

// Some pieces of shell come off, fall, and stay on the ground.
void Peel(SessionCrew& crew) {
    // A PeeledChunk object stands for a piece in the air. Once none is left, the three pieces lie
    // on the ground as the three pickups that the first test counts.
    auto isFlying = [&] { return crew.Host().Do([] { return GameObject::Find<PeeledChunk>() != nullptr; }); };
    // The references are used after this call returns, so both objects have to outlive the
    // function, and the later calls on them go through Do again.
    auto& shell = *crew.Host().Do([] { return GameObject::Find<EggShellManager>(); });
    auto& sync = *crew.Host().Do([] { return GameObject::Find<EggShellSync>(); });
    constexpr float Shattering = 100;
    std::vector<int> chunks;
    crew.Host().Do([&] {
        shell.CollectActiveChunkIds(chunks);
        // Hits entries 0, 7 and 14, so the list needs at least 15 chunks.
        for (size_t i = 0; i < 3; ++i) sync.RequestHitChunk(chunks[i * 7], Shattering);
    });
    crew.Run(0.1);
    crew.Host().Do([&] {
        shell.CollectPeelableChunkIds(chunks);
        // Uses at(), so that fewer than three peelable chunks fail the test with an exception
        // instead of reading past the end.
        for (size_t i = 0; i < 3; ++i) sync.RequestPeelChunk(chunks.at(i), nullptr);
    });
    // Waits for the take-off first. Otherwise the next wait could end at once, before a piece has
    // even begun to fall.
    crew.RunUntil(isFlying, 1);
    crew.RunUntil([&] { return !isFlying(); }, 40);
}

// Which items exist, in which state, and who has them. Items on the ground might have rolled a little, and destroyed
// ones come back as copies.
std::vector<std::string> ItemsOf(const Json& groundItems) {
    // Each item becomes one text of its remaining members, and the texts are sorted, so two saves
    // are equal even if they list the same items in another order. Duplicates stay, so a doubled
    // item is noticed.
    std::vector<std::string> items;
    for (const Json& item : groundItems["items"].Elements()) {
        std::string& text = items.emplace_back();
        for (auto& [name, value] : item.GetMembers())
            if (name != "position" && name != "rotation" && name != "sceneId")
                text += name + "=" + value.Dump() + " ";
    }
    std::ranges::sort(items);
    return items;
}

// Where the carts are, to the decimetre, as their springs never quite rest.
std::string CartsOf(const Json& vehicles) {
    std::string carts;
    for (const Json& cart : vehicles["vehicles"].Elements()) {
        const Json& place = cart["position"];
        // One decimal hides small movements, but not at a rounding edge: 2.96 and 3.04 both give
        // 3.0, while 3.04 and 3.06 give 3.0 and 3.1. Height is left out, and the carts have to
        // come in the same order in both saves.
        carts += fmt::format("{} {} at {:.1f} {:.1f}, ", cart["cartId"].AsText(), cart["tier"].AsInteger(),
                             place["x"].AsReal(), place["z"].AsReal());
    }
    return carts;
}

// Compares what should be the same in two saves of one world.
void CheckSameWorld(const std::string& first, const std::string& second) {
    Json before = Json::Parse(first), after = Json::Parse(second);
    // Required rather than checked, because the loop uses one index for both documents.
    REQUIRE(before.GetMembers().size() == after.GetMembers().size());
    for (size_t i = 0; i < before.GetMembers().size(); ++i) {
        auto& [name, value] = before.GetMembers()[i];
        const Json& now = after.GetMembers()[i].second;
        CAPTURE(name);
        // Comes before the skipping below, so the name and position are compared even for members
        // whose value may differ.
        CHECK(after.GetMembers()[i].first == name);
        if (name == "dayNumber" || name == "playtest" || name == "tips") continue; // time has passed
        if (name == "groundItems") {
            CHECK(ItemsOf(now) == ItemsOf(value));
            continue;
        }
        bool isSame = name == "vehicles" ? CartsOf(now) == CartsOf(value) : now.Dump() == value.Dump();
        CHECK(isSame);
    }
}

// As this peer has it.
std::string WorldOf(SessionMember& member) {
    // Joins the state of shell, terrain, scaffold and pickups into one exact text, so that a host
    // and a guest, or one peer at two moments, can be compared with a plain ==. Items, carts and
    // money aren't part of it; CheckSameWorld covers those through the file.
    return member.Do([] {
        return ToJson(GameObject::Find<EggShellManager>()->GetSaveData()) +
               ToJson(GameObject::Find<EggTerrain>()->GetSaveData()) +
               ToJson(ScaffoldManager::Instance()->GetSaveData()) +
               ToJson(ResourcePickupManager::Instance()->GetSaveData().pickups);
    });
}
}

// The inner scope ends the first crew, so the second one can know the world only from the files.
// KeptFiles is declared outside of it, because the files have to outlast both crews.
TEST_CASE("a world continues as it was left, and is saved the same way again") {
    KeptFiles files;
    std::string first;
    {
        SessionCrew crew(1);
        crew.AwaitWorlds();
        CHECK(!crew.Host().Do([] { return SaveManager::Instance()->HasBaseline(); }));
        Work(crew.Host());
        Peel(crew);
        REQUIRE(Save(crew));
        first = ReadWorld(crew.Host());
        CHECK(crew.Host().Do([] { return SaveSlots::ReadMeta(0)->day; }) == 2);
        CHECK(crew.Host().Do([] { return SaveSlots::ReadMeta(0)->balanceCents; }) >= 777);
    }
    SessionCrew crew(1);
    crew.AwaitWorlds();
    // The meta said 2, as it is one ahead of the current day. The save below raises the day again,
    // which is why the comparison of the two saves skips dayNumber.
    CHECK(crew.Host().Do([] { return SaveManager::Instance()->CurrentDay(); }) == 1);
    CHECK(crew.Host().Do([] { return FinanceManager::GetAccount(12345)->balance; }) == 2777);
    REQUIRE(Save(crew));

    Json before = Json::Parse(first), after = Json::Parse(ReadWorld(crew.Host()));
    CHECK(after["dayNumber"].AsInteger() == 2);
    // These checks make sure that the work really reached the first save. Without them, two saves
    // that both lack a part would pass as the same world.
    CHECK(before["egg"]["shell"]["operations"].Elements().size() > 15);
    CHECK(before["egg"]["terrain"]["snapshot"]["chunkIndices"].Elements().size() > 5);
    CHECK(before["removedDepositIndices"].Elements().size() > 10);
    CHECK(before["boardedDoors"]["doors"].Elements()[0]["nailHits"].Elements()[3].AsInteger() == 1);
    CHECK(before["keypads"]["keypads"].Elements()[0]["unlocked"].AsBool());
    CHECK(before["bedRecord"]["nights"].AsInteger() == 1);
    CHECK(before["pickups"]["pickups"].Elements().size() == 3);
    CHECK(before["scaffold"]["pieces"].Elements().size() == 1);
    CHECK(before["coats"]["players"].Elements().size() == 2);
    CheckSameWorld(first, ReadWorld(crew.Host()));

    // Joins after the loading, so the guest has its world from the host and not from watching the
    // work. The comparison then covers what a late joiner is sent.
    SessionMember& guest = crew.Join();
    crew.AwaitWorlds();
    crew.Run(3);
    CHECK(WorldOf(crew.Host()) == WorldOf(guest));
}

// Makes saves fail in several ways, then damages the file in two ways, and at last lets two
// running sessions share the slot. The earlier crews stay alive to the end, which the last part
// depends on.
TEST_CASE("a failed save keeps the last good world, and unreadable files are set aside") {
    KeptFiles files;
    SessionCrew crew(1);
    crew.AwaitWorlds();
    REQUIRE(Save(crew));
    std::string good = ReadWorld(crew.Host());

    // Expects a save to fail with a message and to leave both the world file and its meta as they
    // were.
    auto fails = [&] {
        CHECK(!Save(crew));
        CHECK(crew.Host().Logged("[SaveManager] Save failed: "));
        // Cleared, so that this failure's message can't satisfy the check after the next one.
        crew.Host().log.clear();
        CHECK(ReadWorld(crew.Host()) == good);
        CHECK(crew.Host().Do([] { return SaveSlots::ReadMeta(0)->day; }) == 2);
    };
    std::filesystem::create_directory(files.folder / "world_slot0.json.tmp"); // blocks the next one
    fails();
    std::filesystem::remove(files.folder / "world_slot0.json.tmp");
    auto size = std::filesystem::file_size(files.folder / "world_slot0.json");
    // Writing past the file size limit raises SIGXFSZ, which ends the process by default. When it
    // is ignored, the write returns an error that the save can handle.
    signal(SIGXFSZ, SIG_IGN);
    // Lets the write stop at the start, after a few bytes, halfway and near the end. For a file of
    // 1000 bytes the limits are 0, 16, 500 and 950.
    for (size_t room : {size_t(0), size_t(16), size / 2, size - size / 20}) { // until the disk is full
        CAPTURE(room);
        rlimit before{};
        getrlimit(RLIMIT_FSIZE, &before);
        // Lowers just the soft limit and keeps the hard one, so the process may raise it again
        // afterwards. The limit holds for the whole process, so it is lifted as soon as the failed
        // save has been checked.
        rlimit full{room, before.rlim_max};
        setrlimit(RLIMIT_FSIZE, &full);
        fails();
        setrlimit(RLIMIT_FSIZE, &before);
    }

    // Cut to 100 bytes, the file can't be parsed as a whole. The next session has to set it aside
    // with its content, hence the same 100 bytes below, and start a world that can be saved.
    std::filesystem::resize_file(files.folder / "world_slot0.json", 100);
    SessionCrew next(1);
    next.AwaitWorlds();
    CHECK(next.Host().Logged("world seed read failed for slot 0: the file is damaged"));
    CHECK(std::filesystem::file_size(files.folder / "world_slot0.json.damaged-1") == 100);
    CHECK(next.Host().Do(&TipsHistory::Ready)); // one of them reports it
    CHECK(Save(next));

    // Only the damaged part starts from scratch.
    next.Host().Do(
        [] { SaveFile::Current().Write(SaveSlots::WorldPath(0), R"({"dayNumber":1.5,"tips":5})", 0); });
    // This file is valid JSON, but its tips are a plain number. The trouble is reported for that
    // member, and the file is kept under the number 2, as 1 is taken.
    SessionCrew third(1);
    third.AwaitWorlds();
    CHECK(third.Host().Logged("'tips' could not be restored: "));
    CHECK(std::filesystem::exists(files.folder / "world_slot0.json.damaged-2"));
    CHECK(third.Host().Do(&TipsHistory::Ready));

    // Two programs are playing the same slot. The later save doesn't cost the other its days.
    CHECK(Save(third));
    CHECK(!std::filesystem::exists(files.folder / "world_slot0.json.other-1"));
    Bytes days = ReadFile(files.folder / "world_slot0.json");
    // The file was last written by the other session, so it is set aside before this save replaces
    // it.
    CHECK(Save(next));
    CHECK(ReadFile(files.folder / "world_slot0.json.other-1") == days);
    // Now the file is this session's own work, so a further save has nothing to set aside.
    CHECK(Save(next));
    CHECK(!std::filesystem::exists(files.folder / "world_slot0.json.other-2"));
}

// The first round has one sleeper and an awake host, the second has both asleep and the night's
// results on screen. Loading has to end both situations.
TEST_CASE("loading an older state in the evening leaves nobody asleep") {
    KeptFiles files;
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &sleeper = crew[1];
    crew.AwaitWorlds();
    REQUIRE(Save(crew));
    for (bool allSleep : {false, true}) { // if so, there are results to read
        host.BeginShift();
        crew.Run(1);
        host.Do([] { BreakManager::Instance()->ServerForceSleep(60, false); });
        crew.Run(0.5);
        for (PlayingMember* member : {&sleeper, &host})
            if (allSleep || member == &sleeper)
                member->Do([&] {
                    Bed::GetForPlayer(member->Player()->index)->Interact(*member->Body()->GetItemHolder());
                });
        auto isNight = [&] { return host.Do([] { return ShiftSummaryManager::Instance()->IsPresented(); }); };
        // With the host awake the night doesn't come, so a fixed time is enough for the guest to
        // fall asleep. With both in bed, the test waits for the results instead.
        allSleep ? crew.RunUntil(isNight, 60) : crew.Run(2);
        // Asked on the host, where body 1 belongs to the guest.
        CHECK(host.Do([&] { return host.Body(1)->IsAsleep(); }));

        host.Do([] { SaveManager::Instance()->LoadCheckpoint(); });
        // Gives the load time to begin. Otherwise AwaitWorlds might find the old worlds still
        // complete and return at once.
        crew.Run(0.1);
        crew.AwaitWorlds();
        crew.RunUntil([&] { return !sleeper.Body()->IsRagdolled() && !host.Body()->IsRagdolled(); }, 15);
        CHECK(!isNight());
    }
}

// Saves a world, changes it further, and returns first to the checkpoint and then to the baseline,
// with the same two peers throughout. Resetting the files in between must not touch the running
// world.
TEST_CASE("the running world returns to its last night, or to its first day, with the crew in it") {
    KeptFiles files;
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    // The delay and loss make the reset and the new world travel over a poor connection, where
    // messages come late or have to be sent again.
    PlayingMember& guest = crew.Join({.delay = 0.06, .loss = 0.03});
    crew.BeginShift();
    auto pockets = [&](int index) -> NetworkItemSync& {
        return *host.Body(index)->gameObject.Get<NetworkItemSync>();
    };
    // Takes the load as a member pointer, so both kinds go through the same steps and end with
    // host and guest holding the same world.
    auto goBack = [&](void (SaveManager::*load)()) {
        host.Do([&] { (SaveManager::Instance()->*load)(); });
        crew.Run(0.1);
        // Asks a second time while the first load should still be running, to see StartReload turn
        // it away.
        host.Do([&] { (SaveManager::Instance()->*load)(); });
        CHECK(host.Logged("ignored, load in progress"));
        crew.AwaitWorlds();
        crew.Run(3);
        CHECK(WorldOf(host) == WorldOf(guest));
    };
    crew.Run(2);
    host.Do([&] { CHECK(pockets(1).ServerPutInPocket(FindItem("kit-shovel-1"))); });
    Work(host);
    crew.Run(3);
    REQUIRE(Save(crew));
    // Keeps two views of the same moment: the file for the comparison of whole saves, and the live
    // state for a direct one after the load.
    std::string saved = ReadWorld(host), egg = WorldOf(host);

    // The other seed hits other places, so the load has something to undo.
    Work(host, 6);
    // Each change goes against the save: a pocketed shovel is taken, a free one is pocketed, a
    // third is destroyed, and the spike and the scan leave marks that weren't there. The checks
    // after the load look for what remains of them.
    host.Do([&] {
        pockets(1).ServerTakeItem(FindItem("kit-shovel-1"));
        CHECK(pockets(0).ServerPutInPocket(FindItem("kit-shovel-2")));
        Destroy(FindItem("kit-shovel-3")->gameObject);
        auto& spike = *GameObject::Find<TerrainSpike>();
        spike.ServerRestoreEverHeld(true); // driven in by hand
        spike.ServerEmbed({0, 3, -4}, {0, 0, -1});
        ScanRevealManager::Instance()->ServerScan({0, 0, 1}, 180, 1, ~0);
    });
    crew.Run(1);
    goBack(&SaveManager::LoadCheckpoint);
    CHECK(WorldOf(host) == egg);
    host.Do([&] {
        CHECK(!GameObject::Find<TerrainSpike>()->IsEmbedded());
        for (int i = 0; i < 20; ++i) CHECK(!ScanRevealManager::Instance()->IsRevealed(i));
        CHECK(SaveManager::Instance()->CurrentDay() == 1);
        CHECK(pockets(1).ServerPocketItem(1) == FindItem("kit-shovel-1"));
        CHECK(!FindItem("kit-shovel-2")->holder);
    });
    // Saving the restored world again extends the comparison to the parts that WorldOf leaves out,
    // including the destroyed shovel.
    REQUIRE(Save(crew));
    CheckSameWorld(saved, ReadWorld(host));

    // Works on the files alone: the checkpoint becomes a byte for byte copy of the baseline and
    // the meta returns to day 1, while the egg stays as it is.
    host.Do([] { SaveManager::Instance()->ResetCheckpointToBaseline(); });
    CHECK(ReadFile(files.folder / "world_slot0.json") ==
          ReadFile(files.folder / "world_slot0_baseline.json"));
    CHECK(host.Do([] { return SaveSlots::ReadMeta(0)->day; }) == 1);
    CHECK(WorldOf(host) == egg); // the running world stays

    // Refers to the guest's body from before the load. It has to be empty afterwards while the
    // guest has a body again, which shows that the baseline brings new characters.
    Ref<Player> body = host.Body(1);
    goBack(&SaveManager::LoadBaseline);
    CHECK(!body);
    CHECK(guest.Body());
    CHECK(host.Do([] { return GameObject::Find<EggShellManager>()->GetSaveData().operations.empty(); }));
    CHECK(host.Do([] { return SaveManager::Instance()->CurrentDay(); }) == 0);

    PlaytestReport::Report report = host.Do([] { return *PlaytestReport::Snapshot(); });
    // The one return to the checkpoint counts as a rollback, while returns to the baseline count
    // as resets.
    CHECK(report.rollbacks == 1);
    CHECK(report.resets >= 1); // twice if the second call came after the first load
    // Converts hours to minutes. The tolerance is relative and wide, so this notices lost playing
    // time, not small differences in timing.
    CHECK(report.saveHoursEnd * 60 == doctest::Approx(report.minutes).epsilon(0.5)); // played time is kept
}

static PlayingMember& JoinAsAda(PlayerCrew& crew) {
    crew.AwaitWorlds();
    PlayingMember& ada = crew.Join();
    // Both evenings use the same id, so the saved belongings find their owner again. It lies above
    // 9223372036854775807, the largest signed 64-bit number, and a double can't hold it exactly,
    // so a detour through either type would lose her things.
    ada.BeKnownAs(9223372036854775900u);
    crew.AwaitWorlds();
    crew.Run(1);
    return ada;
}

// The guest is saved with her things and misses an evening that is saved without her. On the third
// evening she has to get back what nobody else took.
TEST_CASE("players who miss an evening keep their pockets, hands and hat, except for what others took") {
    KeptFiles files;
    auto pockets = [](PlayingMember& host, int index) -> NetworkItemSync& {
        return *host.Body(index)->gameObject.Get<NetworkItemSync>();
    };
    {
        PlayerCrew crew(1);
        PlayingMember &host = crew.Host(), &ada = JoinAsAda(crew);
        host.Do([&] {
            HotbarSlots::ServerAddSlot(pockets(host, 1).SteamId());
            CHECK(pockets(host, 1).ServerPutInHands(FindItem("kit-pickaxe-1")));
        });
        crew.Run(0.2);
        host.Do([&] {
            CHECK(pockets(host, 1).ServerPutInPocket(FindItem("kit-shovel-1")));
            CHECK(pockets(host, 1).ServerPutInPocket(FindItem("kit-shovel-2")));
            host.Body(1)->gameObject.Get<PlayerHatWearer>()->ServerWear(*GameObject::Find<HatItem>(), false);
        });
        crew.Run(1);
        REQUIRE(Save(crew));
        crew.Leave(ada);

        // An evening without her.
        host.Do([] { SaveManager::Instance()->LoadCheckpoint(); });
        crew.Run(0.1);
        crew.AwaitWorlds();
        // Holding the shovel for a moment is enough to end her claim, even though it is free again
        // when the evening is saved.
        host.Do([&] { CHECK(pockets(host, 0).ServerPutInPocket(FindItem("kit-shovel-2"))); });
        crew.Run(1);
        host.Do([&] { pockets(host, 0).ServerTakeItem(FindItem("kit-shovel-2")); });
        host.Do([&] { CHECK(pockets(host, 0).ServerPutInHands(FindItem("kit-pickaxe-2"), 0)); });
        crew.Run(1);
        // Slot 0 holds the pickaxe, so selecting slot 1 empties the host's hands before the save.
        // Loading has to restore the selection as well as the item.
        host.Do([&] { host.Body()->GetItemHolder()->RequestSelectSlot(1); });
        crew.Run(1);
        REQUIRE(Save(crew));
    }
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    JoinAsAda(crew);
    // Leaves time for her things to be handed back before the checks.
    crew.Run(6);
    host.Do([&] {
        PlayerItemHolder* ada = host.Body(1)->GetItemHolder();
        CHECK(ada->CurrentItem() == FindItem("kit-pickaxe-1"));
        CHECK(FindItem("kit-shovel-1")->holder == ada);
        CHECK(!FindItem("kit-shovel-2")->holder);
        CHECK(host.Body(1)->gameObject.Get<PlayerHatWearer>()->WornHat());
        PlayerItemHolder* own = host.Body()->GetItemHolder();
        CHECK(own->SlotItem(0) == FindItem("kit-pickaxe-2"));
        CHECK(!own->CurrentItem()); // it was next to the player's empty hands
    });
}

TEST_CASE("players who left before the night find the way to their tools on another evening") {
    KeptFiles files;
    {
        PlayerCrew crew(1);
        PlayingMember &host = crew.Host(), &ada = JoinAsAda(crew);
        host.Do([&] {
            host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerPutInHands(FindItem("kit-pickaxe-1"));
        });
        crew.Run(1);
        // Leaves before the save, unlike in the test above, so she isn't there to be saved with
        // the pickaxe in her hands. She gets a waypoint to it instead.
        crew.Leave(ada);
        crew.Run(1);
        REQUIRE(Save(crew));
    }
    PlayerCrew crew(1);
    PlayingMember& ada = JoinAsAda(crew);
    const HeldItem* pickaxe = crew.Host().Do([] { return FindItem("kit-pickaxe-1"); });
    // The mark is made from the host's item, but the question is asked on the guest's own peer,
    // whose HUD should show the way.
    auto isLed = [&] { return HudWaypoints::IsShowing(ItemPickupWaypoint::MarkOfLost(*pickaxe)); };
    crew.RunUntil([&] { return ada.Do(isLed); }, 20);
    CHECK(ada.Do(isLed));
}
