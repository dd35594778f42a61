// The facility's own events, with its crew.
#include "engine/data/Files.h"
#include "engine/navigation/NavigationAgent.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/testing/TemporaryFolder.h"
#include "engine/ui/canvas/UiText.h"
#include "game/agitation/AgitationManager.h"
#include "game/broadcast/PADirector.h"
#include "game/broadcast/PAHistory.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/economy/FinanceManager.h"
#include "game/economy/ResourcePricing.h"
#include "game/events/EventDirector.h"
#include "game/events/EventHistory.h"
#include "game/events/damage/BurstPipe.h"
#include "game/events/damage/LabFlood.h"
#include "game/events/damage/PowerCutController.h"
#include "game/events/objectives/EventObjectiveUI.h"
#include "game/events/objectives/GoalEvent.h"
#include "game/events/treats/HalloweenTreat.h"
#include "game/events/treats/PizzaSlice.h"
#include "game/facility/BadgeReader.h"
#include "game/fleet/garage/GarageTerminal.h"
#include "game/fleet/robots/BotBreakdown.h"
#include "game/fleet/testing/RobotCrew.h"
#include "game/machines/ShreddingMachine.h"
#include "game/notices/HudWaypoints.h"
#include "game/notices/testing/Told.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/player/testing/TakePicture.h"
#include "game/scaffold/ScaffoldSync.h"
#include "game/session/Season.h"
#include "game/settings/DebugConsole.h"
#include "game/shell/EggSkin.h"
#include "game/tools/Hammer.h"
#include "game/words/LocalizationManager.h"

#include <doctest/doctest.h>

#include <map>

namespace {

uint64_t HostId() { return GameManager::GetAllPlayerControllers()[0]->steamId; }

// What an event needs before it can occur
void Prepare(PlayingMember& host, const std::string& id) {
    host.Do([&] {
        std::vector<PlayerController*> crew = GameManager::GetAllPlayerControllers();
        if (id == "WealthRedistributionEvent") FinanceManager::Credit(HostId(), 20000, "", "Reason_Slot_Win");
        if (id == "HappyHourEvent") FinanceManager::Credit(HostId(), 20000, "", "Reason_Deposit_Payout");
        if (id == "ResourceShortageEvent") ResourcePricing::ServerRecordSold(ResourceType::EggTissue);
        if (id == "CleanupEvent")
            for (int i = 0; i < 13; ++i)
                NetworkServer::Spawn(Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Hammer"),
                                                 {float(i) - 6, 0.5f, -15}, {}));
        if (id == "ScaffoldBreakEvent")
            GameObject::Find<ScaffoldSync>()->ServerPlacePreBuilt(PieceType::Pole, {11, 0, 7}, 0, nullptr);
        if (id == "PizzaPartyEvent") crew[1]->player->ServerTeleport({0, 0, -22}, {});
        if (id == "CandyDropEvent") Season::Set(Holiday::Halloween, false);
        if (id == "CandyDropEvent" || id == "CleanupEvent") // they need the shredder
            for (GarageTerminal* terminal : GameObject::FindAll<GarageTerminal>())
                if (terminal->TerminalId() == "depot") terminal->ServerForceUnlock();
    });
}

// The events running on this peer
std::string Running(PlayingMember& member) {
    return member.Do([] {
        std::string running;
        for (const Ref<WorldEvent>& event : EventDirector::Instance()->Events())
            if (event->IsRunning()) running += event->EventId() + " ";
        return running;
    });
}

// On the panel for the crew's current task
std::string Panel(PlayingMember& member, const char* part) {
    return member.Do([&]() -> std::string {
        const GameObject& shown = GameObject::Find<EventObjectiveUI>()->transform.FindChild(part)->gameObject;
        return shown.IsActive() ? *shown.Get<UiText>()->text : "";
    });
}

// What an event has added to the world, or changed in it, on this peer
std::string Traces(PlayingMember& member) {
    return member.Do([] {
        std::string traces;
        auto note = [&](const char* what, bool is) { traces += is ? std::string(what) + " " : ""; };
        note("dark", PowerCutController::IsPowerCut());
        note("outage", EventDirector::PowerRestoreSecondsLeft() > 0);
        note("hazard", EventDirector::HazardRunning());
        note("leaks", BurstPipe::AnyLeaking());
        note("boost", ResourcePricing::IsBoosted(ResourceType::EggTissue));
        note("costume", GameObject::Find<EggSkin>()->IsWorn());
        note("pizza", GameObject::Find<PizzaSlice>());
        note("treats", GameObject::Find<HalloweenTreat>());
        note("weightless", std::ranges::any_of(GameObject::FindAll<HeldItem>(), [](HeldItem* item) {
                 const Rigidbody* body = item->gameObject.Get<Rigidbody>();
                 return item->IsServer() && body && !body->useGravity;
             }));
        return traces;
    });
}

struct Facility {
    PlayerCrew crew{1};
    PlayingMember &host = crew.Host(), &guest = crew.Join(BadLine);
    static constexpr Link BadLine{.delay = 0.08, .loss = 0.05};

    Facility() {
        crew.frameSeconds = 0.05;
        crew.BeginShift();
        host.Do([] { BreakManager::Clock()->SetTime(12, 30); });
        crew.Run(0.5);
    }
    void Force(const std::string& id) {
        Prepare(host, id);
        crew.Run(0.5);
        host.Do([&] {
            EventDirector& director = *EventDirector::Instance();
            director.ServerForceRun(*director.FindEvent(id), false);
        });
        crew.RunUntil([&] { return Running(guest).find(id) != std::string::npos; }, 30);
    }
    void Sleep() {
        auto readsResults = [] { return ShiftSummaryManager::Instance()->IsPresented(); };
        host.Do([] { BreakManager::Instance()->ServerForceSleep(2, false); });
        crew.RunUntil([&] { return host.Do(readsResults) && guest.Do(readsResults); }, 60);
        for (PlayingMember* member : {&host, &guest})
            member->Do([] { ShiftSummaryManager::Instance()->SetLocalReady(true); });
        crew.RunUntil([&] { return !guest.Do(&BreakManager::IsSleepPhase); }, 60);
    }
};
}

TEST_CASE("each event begins on command, is the same for all, and leaves nothing behind" *
          doctest::test_suite("events")) {
    Facility facility;
    auto& [crew, host, guest] = facility;
    struct Event {
        std::string id, traces;
        bool endsItself = false;
    };
    for (auto [id, traces, endsItself] :
         std::initializer_list<Event>{{"PowerCutEvent", "dark outage hazard "},
                                      {"PipeBurstEvent", "hazard leaks "},
                                      {"ScaffoldBreakEvent", "hazard ", true},
                                      {"MagneticFieldEvent", "hazard weightless ", true},
                                      {"WealthRedistributionEvent", "", true},
                                      {"CleanupEvent", ""},
                                      {"HappyHourEvent", ""},
                                      {"ResourceShortageEvent", "boost "},
                                      {"PizzaPartyEvent", "pizza "},
                                      {"EggSkinEvent", "costume "},
                                      {"CandyDropEvent", "costume treats "}}) {
        CAPTURE(id);
        Prepare(host, id);
        crew.Run(0.5);
        CHECK(host.Do([id = id] {
            EventDirector& director = *EventDirector::Instance();
            return director.ServerDebugRunExclusive(*director.FindEvent(id));
        }));
        crew.RunUntil([&] { return Running(guest) == id + " "; }, 30);
        REQUIRE_MESSAGE(!host.Logged("no pa.json entry"), "its announcement is not in content/Data/pa.json");
        if (!endsItself) crew.Run(0.5); // otherwise it could be over by then
        CHECK(Traces(host) == traces);
        if (getenv("EGGSHIFT_PICTURES")) {
            if (id != "PizzaPartyEvent") guest.Stand({-14, 0, -12}, {0, 5, 0});
            crew.Run(3);
            TakePicture(crew, guest, id);
        }
        if (!endsItself) host.Do([] { EventDirector::Instance()->ServerEndAll("the test", false); });
        crew.RunUntil([&] { return Running(guest).empty(); }, 15);
        crew.Run(0.5);
        for (PlayingMember* member : {&host, &guest})
            CHECK(Traces(*member) == (id == "CandyDropEvent" && member == &host ? "costume " : ""));
    }
}

TEST_CASE("players join during events, and the night ends all but the flood, even in a saved world" *
          doctest::test_suite("events")) {
    TemporaryFolder folder("events");
    CrewMember::hostFolder = folder.path;
    Facility facility;
    CrewMember::hostFolder.clear();
    auto& [crew, host, guest] = facility;
    for (const char* id :
         {"PipeBurstEvent", "PowerCutEvent", "ResourceShortageEvent", "EggSkinEvent", "PizzaPartyEvent"})
        facility.Force(id);
    PlayingMember& late = crew.Join(Facility::BadLine);
    crew.AwaitWorlds();
    crew.Run(1);
    CHECK(Running(late) == Running(host));
    CHECK(Traces(late) == "dark outage hazard leaks boost costume pizza ");
    crew.Leave(late);

    // The bell rings while the egg is holding somebody's hammer.
    Ref<Hammer> hammer = host.Do([&] {
        GameObject& item = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Hammer"), {0, 1, -15}, {});
        NetworkServer::Spawn(item);
        host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(item.Get<HeldItem>());
        return Ref<Hammer>(item.Get<Hammer>());
    });
    crew.Run(0.5);
    CHECK(hammer->holder);
    facility.Force("MagneticFieldEvent");
    crew.Run(0.5);
    CHECK((!hammer || !hammer->holder)); // some break on the way
    CHECK(Traces(host).find("weightless") != std::string::npos);

    facility.Sleep();
    crew.Run(1);
    CHECK(Running(host) == "PipeBurstEvent ");
    CHECK(Running(guest) == "PipeBurstEvent ");
    CHECK(Traces(guest) == "hazard leaks ");
    CHECK(Traces(host) == "hazard leaks ");

    // The checkpoint remembers which pipes leak, and the next shift continues with them.
    host.Do([] { SaveManager::Instance()->LoadCheckpoint(); });
    crew.RunUntil([&] { return host.Do(&SaveManager::LoadInProgress); }, 10);
    crew.AwaitWorlds();
    crew.Run(1);
    CHECK(Running(guest) == "");
    host.BeginShift();
    crew.Run(1);
    CHECK(Running(guest) == "PipeBurstEvent ");
    CHECK(Traces(guest) == "hazard leaks ");
}

TEST_CASE("the crew's tasks are passed or failed, and paid for" * doctest::test_suite("events")) {
    Facility facility;
    auto& [crew, host, guest] = facility;
    auto balance = [](PlayingMember& member) { return member.Player()->balanceCents.Get(); };
    auto task = [&](const char* id) -> GoalEvent& { // as the guest sees it
        return guest.Do([&]() -> GoalEvent& {
            return dynamic_cast<GoalEvent&>(*EventDirector::Instance()->FindEvent(id));
        });
    };
    auto target = [](GoalEvent& event) { // "0 / 4"
        std::string text = event.ProgressText();
        return std::stoi(text.substr(text.find('/') + 2));
    };
    auto shred = [&](auto* item) {
        if (item) ShreddingMachine::ServerItemShredded().Raise(*item, 0), Destroy(item->gameObject);
    };
    auto end = [&](const char* id) {
        crew.RunUntil([&] { return Running(guest).find(id) == std::string::npos; }, 20);
    };

    // With the shredder's key, which doesn't accept tools on other days
    auto feed = [&](auto find) {
        const Transform& shredder =
            host.Do([]() -> Transform& { return GameObject::Find<ShreddingMachine>()->transform; });
        guest.Stand(shredder.ToWorldPoint({0.1f, 0.05f, 2.2f}), shredder.ToWorldPoint({0.1f, 1.1f, 0.8f}));
        Ref<HeldItem> item = host.Do([&]() -> HeldItem* {
            HeldItem* found = find();
            host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerPutInHands(found);
            return found;
        });
        crew.Run(2);
        guest.Tap(Key::E);
        crew.Run(5);
        return !item;
    };
    auto hammer = [] { return GameObject::Find<Hammer>(); };
    host.Do([&] {
        GameObject::Find<ShreddingMachine>()->gameObject.GetInChildren<BadgeReader>()->ServerInsertBadge(
            *host.Body(1), 0);
    });
    CHECK_FALSE(feed(hammer));
    CHECK(LastTip(guest) == "Tip_ShredderWants");

    facility.Force("CleanupEvent");
    crew.Run(0.5);
    GoalEvent& cleanup = task("CleanupEvent");
    int tools = target(cleanup);
    CHECK(tools >= 2);
    CHECK(feed(hammer));
    CHECK(cleanup.ProgressText()[0] == '1');
    int before = balance(guest);
    for (int i = 1; i < tools; ++i) host.Do([&] { shred(hammer()); });
    end("CleanupEvent");
    CHECK(cleanup.Outcome() == EventObjectiveVerdict::Passed);
    CHECK(balance(guest) == before + 2000);

    // One sweet is lost, the others are shredded.
    facility.Force("CandyDropEvent");
    crew.Run(16);
    GoalEvent& candy = task("CandyDropEvent");
    CHECK(target(candy) == 15);
    host.Do([] { Destroy(GameObject::Find<HalloweenTreat>()->gameObject); });
    crew.Run(0.5);
    CHECK(target(candy) == 14);
    auto treat = [] { return GameObject::Find<HalloweenTreat>(); };
    CHECK(feed(treat));
    before = balance(guest);
    for (int i = 1; i < 14; ++i) host.Do([&] { shred(treat()); });
    end("CandyDropEvent");
    CHECK(candy.Outcome() == EventObjectiveVerdict::Passed);
    CHECK(balance(guest) == before + 5000);

    // Fair shares, to the cent
    int total = balance(host) + balance(guest);
    facility.Force("WealthRedistributionEvent"); // it needs a rich host first
    end("WealthRedistributionEvent");
    CHECK(balance(host) + balance(guest) == total + 20000);
    CHECK(std::abs(balance(host) - balance(guest)) <= 1);

    // Everybody sees how much a shortage brings in.
    facility.Force("ResourceShortageEvent");
    host.Do([] { ResourcePricing::ServerBonusPaid().Raise(700); });
    crew.RunUntil([&] { return Panel(guest, "Card/Progress/Figure") == "+$7"; }, 3);
    host.Do([] { EventDirector::Instance()->ServerEndAll("the test", false); });
    crew.Run(0.5);

    // If the crew doesn't earn enough, it is sent to bed.
    facility.Force("HappyHourEvent");
    crew.Run(0.5);
    GoalEvent& audit = task("HappyHourEvent");
    host.Do([] { FinanceManager::Credit(HostId(), 2000, "", "Reason_Shredder_Payout"); });
    crew.RunUntil([&] { return guest.Do([&] { return audit.ProgressText(); }).starts_with("$20 / "); }, 3);
    CHECK_FALSE(guest.Do(&BreakManager::IsSleepPhase));
    host.Do(
        [&] { BreakManager::Clock()->SetTime(audit.DeadlineMinutes() / 60, audit.DeadlineMinutes() % 60); });
    crew.Run(0.5);
    CHECK(audit.Outcome() == EventObjectiveVerdict::Failed);
    CHECK(guest.Do(&BreakManager::IsSleepPhase));
}

TEST_CASE("with easy nights, nobody is sent to bed for a poor happy hour" * doctest::test_suite("events")) {
    TemporaryFolder folder("easy");
    WriteFile(folder / "settings.json", AsBytes(R"({"chillMode": 1})"));
    CrewMember::hostFolder = folder.path;
    Facility facility;
    CrewMember::hostFolder.clear();
    auto& [crew, host, guest] = facility;
    facility.Force("HappyHourEvent");
    crew.Run(0.5);
    host.Do([] { BreakManager::Clock()->SetTime(18, 0); });
    crew.Run(1);
    CHECK(Panel(guest, "Card/Verdict") ==
          guest.Do([] { return LocalizationManager::Get("HappyHour_FailedEasy"); }));
    CHECK_FALSE(guest.Do(&BreakManager::IsSleepPhase));
}

TEST_CASE("an egg that has had enough shakes and responds, each time differently, but never without effect" *
          doctest::test_suite("events")) {
    Facility facility;
    auto& [crew, host, guest] = facility;
    Prepare(host, "ScaffoldBreakEvent");
    auto isAnnounced = [&] { return guest.Do(&EventDirector::HeatEventLeadingIn); };
    auto fill = [&] { host.Do([] { AgitationManager::Instance()->AddToGauge(1000); }); };

    // An event that allows no others is running, so the egg must wait.
    facility.Force("ResourceShortageEvent");
    WorldEvent& shortage = host.Do(
        []() -> WorldEvent& { return *EventDirector::Instance()->FindEvent("ResourceShortageEvent"); });
    shortage.canBeOverlapped = false;
    fill();
    crew.Run(3);
    CHECK_FALSE(isAnnounced());
    host.Do([&] {
        AgitationManager::Instance()->SetAgitation(0);
        EventDirector::Instance()->ServerEnd(shortage);
    });

    std::string before;
    host.Do([] { PADirector::Instance()->ServerClearQueue("the test"); });
    crew.RunUntil([&] { return !host.Do([] { return PADirector::Instance()->IsSpeaking(); }); }, 20);
    auto timesSaid = [&](const char* id) { return host.Do([&] { return PAHistory::TimesSaid(id); }); };
    host.Do([] {
        AgitationManager::Instance()->SetAgitation(0.95f * AgitationManager::Instance()->MaxAgitation());
    });
    crew.RunUntil([&] { return timesSaid("HeatCritical") == 1; }, 5);
    double heardOut =
        crew.Now() - double(host.Do([] { return PADirector::Instance()->ServerQuietSeconds(); }));
    for (int round = 0; round < 3; ++round) {
        fill();
        crew.RunUntil(isAnnounced, 5);
        if (round == 0) { // the first time, the whole explanation is played
            crew.RunUntil([&] { return timesSaid("HeatMaxed") == 1; }, 25);
            CHECK(crew.Now() >= heardOut);
            crew.Run(host.Do([] { return PADirector::Instance()->ServerEstimateSeconds("HeatMaxed"); }));
            CHECK(Running(guest).empty());
        }
        crew.RunUntil([&] { return !Running(guest).empty(); }, 20);
        std::string now = Running(guest);
        CHECK(now != before);
        CHECK(guest.Do(&EventDirector::HazardRunning));
        host.Do([] { EventDirector::Instance()->ServerEndAll("the test", false); });
        crew.RunUntil([&] { return guest.Do(&AgitationManager::Agitation01) <= 0.5f; }, 5);
        before = now;
    }
    CHECK(timesSaid("HeatMaxed") == 1);
}

TEST_CASE("a robot at work suffers from the magnetic field, and drowns in the flood" *
          doctest::test_suite("events")) {
    RobotCrew at;
    auto& robot = at.Find<CollectorBot>(at.host, "collector-1");
    auto& condition = *at.host.Do([&] { return robot.gameObject.Get<BotBreakdown>(); });
    auto run = [&](const char* id) {
        at.host.Do([&] {
            EventDirector& director = *EventDirector::Instance();
            CHECK(director.ServerDebugRunExclusive(*director.FindEvent(id)));
        });
        at.crew.RunUntil([&] { return !Running(at.host).empty(); }, 30);
    };
    at.host.Do([&] {
        PAHistory::Record("HeatMaxed", true); // so that no explanation delays the events
        BreakManager::Clock()->SetTime(11, 0);
        FinanceManager::Credit(at.guest.Player()->steamId, 250000, "", "Reason_Slot_Win");
        robot.PurchaseTerminal()->gameObject.GetInChildren<BadgeReader>()->ServerInsertBadge(*at.host.Body(1),
                                                                                             0);
    });
    at.AddBucket({-22.5f, 0.1f, 3});
    at.DropCrystals(30, {-25, 0, 0.5f});
    at.crew.RunUntil([&] { return robot.IsActivelyWorking() && !condition.AtPad(); }, 20);
    at.Give("Prefabs/Tools/Flashlight");
    at.crew.Run(0.5);
    std::string mark = at.guest.Do(
        [] { return fmt::format("lost:{}", Player::Local()->GetItemHolder()->CurrentItem()->NetId()); });
    run("MagneticFieldEvent");
    CHECK(at.host.Do([] { return PAHistory::TimesSaid("MagneticField"); }) == 1); // beforehand
    at.crew.RunUntil([&] { return Running(at.host).empty(); }, 15);
    at.crew.Run(0.5);
    CHECK(at.guest.Do([&] { return HudWaypoints::IsShowing(mark); }));
    CHECK(condition.Condition01() < 0.6f);

    at.host.Do([&] { condition.ServerRepair(1); });
    run("PipeBurstEvent");
    at.AddBucket({-22.5f, 0.1f, 2});
    at.DropCrystals(30, {-25, 0, 0.5f});
    at.crew.RunUntil([&] { return robot.IsActivelyWorking(); }, 30);
    at.host.Do([] { LabFlood::Instance()->ServerRestore(1, true); });
    at.crew.Run(1);
    CHECK_FALSE(condition.IsBroken()); // the garage is dry
    at.crew.RunUntil([&] { return robot.IsActivelyWorking(); }, 30);
    at.host.Do([&] {
        auto& agent = *robot.gameObject.Get<NavigationAgent>();
        agent.areas = NavigationMesh::AllAreas; // it doesn't go there by itself
        agent.Warp({6, -1.5f, -9});
        robot.SetEnabled(false); // otherwise it would notice the water before being harmed
    });
    at.crew.Run(1);
    CHECK(condition.IsBroken());
}

TEST_CASE("a robot at home doesn't drive into the flood, but waits until the water is gone" *
          doctest::test_suite("events")) {
    RobotCrew at;
    at.Own("pad_collector_1");
    auto& robot = at.Find<CollectorBot>(at.host, "collector-1");
    at.host.Do([] { LabFlood::Instance()->ServerRestore(1, true); });
    at.AddBucket({-6, -1.4f, -9});
    at.DropCrystals(30, {-7, -1.4f, -8});
    at.crew.Run(20);
    CHECK(robot.AtPad());
    at.host.Do([] { LabFlood::Instance()->ServerRestore(0, false); });
    at.crew.RunUntil([&] { return robot.HasBucket(); }, 30);

    // At the next flood, it drives home in time, or as soon as it has been repaired.
    auto& condition = *at.host.Do([&] { return robot.gameObject.Get<BotBreakdown>(); });
    auto isDry = [&] { return robot.transform.Position().y > -0.4f; }; // the water never gets that high
    CHECK_FALSE(isDry());
    at.host.Do([] {
        EventDirector& director = *EventDirector::Instance();
        CHECK(director.ServerDebugRunExclusive(*director.FindEvent("PipeBurstEvent")));
    });
    at.crew.RunUntil([&] { return at.host.Do(&BurstPipe::AnyLeaking); }, 30);
    at.crew.RunUntil(isDry, 20);
    CHECK_FALSE(condition.IsBroken());
    CHECK(at.host.Do([] { return LabFlood::Instance()->ServerDepth(); }) < 0.25f);
    at.DropCrystals(4, {15.5f, 0, 0}); // the shortest way there leads through the pit
    for (int second = 0; second < 30; ++second) {
        at.crew.Run(1);
        CHECK(isDry());
    }
    at.host.Do([&] {
        robot.gameObject.Get<NavigationAgent>()->Warp({6, -1.5f, -9});
        condition.ServerBreak();
    });
    at.crew.Run(1);
    at.host.Do([&] { condition.ServerRepair(1); });
    at.crew.RunUntil(isDry, 30);
    CHECK_FALSE(condition.IsBroken());

    at.host.Do([] { LabFlood::Instance()->ServerRestore(0, false); });
    at.crew.RunUntil([&] { return robot.HasBucket() && !isDry(); }, 60);
}

TEST_CASE("during a flood, robots drive around the pit, and drones set them down on dry ground" *
          doctest::test_suite("events")) {
    RobotCrew at;
    at.Own("pad_collector_1");
    at.Own("pad_drone_1");
    auto& robot = at.Find<CollectorBot>(at.host, "collector-1");
    const Vector3 top{10.2f, 1.5f, 3};
    at.host.Do([&] {
        for (Bucket* bucket : std::vector(Bucket::All())) Destroy(bucket->gameObject);
        LabFlood::Instance()->ServerRestore(1.2f, true);
        GameObject& tower = GameObject::Create("tower");
        tower.transform.SetPosition(top - Vector3{0, 1.5f, 0});
        tower.Add<BoxCollider>().SetBox({}, {1.5f, 3, 1.5f});
    });
    Bucket& bucket = at.AddBucket({-16, 0.1f, 9});
    at.DropCrystals(1, top);
    at.crew.RunUntil([&] { return robot.HangsInTheAir(); }, 50);
    at.crew.RunUntil([&] { return !robot.HangsInTheAir(); }, 20);
    CHECK(robot.transform.Position().y > -0.1f);
    CHECK(bucket.CurrentUnits() == 5);
    at.DropCrystals(1, {-14.2f, 0, -5}); // beyond the pit
    at.crew.RunUntil([&] { return bucket.CurrentUnits() == 10; }, 20);

    // The water runs off while it is in the air, and it goes on working in the pit.
    at.host.Do([&] {
        bucket.ServerSpendUnits(5);
        CHECK(robot.ServerBeginAirlift());
        LabFlood::Instance()->ServerRestore(0, false);
    });
    at.crew.Run(1);
    at.host.Do([&] { robot.ServerEndAirlift({6, -1.5f, -9}, false); });
    at.crew.Run(6);
    CHECK(robot.HasBucket());
}

// Plans a day, and acts as if everything planned had begun. False if the day stays quiet.
template <class Note>
static bool LivePlannedDay(int day, Note&& note) {
    EventDirector& director = *EventDirector::Instance();
    director.ServerPlanDay();
    bool any = false;
    for (const Ref<WorldEvent>& event : director.Events()) {
        if (!director.IsPlannedToday(*event)) continue;
        any = true;
        note(*event);
        EventHistory::Record(event->EventId(), day);
        EventHistory::SpendRhythm(day);
    }
    SaveManager::Instance()->SaveCheckpoint(); // the next day
    return any;
}

TEST_CASE("a thousand days are planned, with events often enough to matter and rarely enough to work") {
    constexpr int Days = 1000;
    PlayerCrew crew(1);
    std::map<std::string, int> counts;
    int quiet = 0;
    crew.Host().Do([&] {
        for (int day = 1; day <= Days; ++day)
            quiet += !LivePlannedDay(day, [&](const WorldEvent& event) { ++counts[event.EventId()]; });
    });
    MESSAGE(quiet, " quiet days");
    for (auto& [id, count] : counts) {
        MESSAGE(id, ": ", count);
        CHECK(count > Days / 40);
    }
    CHECK(quiet > Days / 5);
    CHECK(quiet < Days / 2);
}

TEST_CASE("a story brings two or three of the events that only the day's plan can bring, and quiet days") {
    constexpr int Stories = 10, Days = 6;
    int met = 0, quiet = 0;
    for (int story = 1; story <= Stories; ++story) {
        PlayerCrew crew(1, "content", uint32_t(story));
        crew.Host().Do([&] {
            for (int day = 1; day <= Days; ++day)
                quiet += !LivePlannedDay(day, [&](const WorldEvent& event) {
                    met += !event.shakeConsequence; // the egg never responds with these
                });
        });
    }
    CHECK(met >= 2 * Stories);
    CHECK(met <= 3 * Stories);
    CHECK(quiet >= 2 * Stories);
}
