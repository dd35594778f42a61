// The facility's own events, with its crew.
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Rigidbody.h"
#include "engine/testing/TemporaryFolder.h"
#include "game/audio/PADirector.h"
#include "game/audio/PAHistory.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/DayClock.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/devtools/DebugConsole.h"
#include "game/economy/FinanceManager.h"
#include "game/economy/ResourcePricing.h"
#include "game/events/EventDirector.h"
#include "game/events/EventHistory.h"
#include "game/events/damage/BurstPipe.h"
#include "game/events/damage/PowerCutController.h"
#include "game/events/heat/AgitationManager.h"
#include "game/events/treats/HalloweenTreat.h"
#include "game/events/treats/PizzaSlice.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/player/testing/TakePicture.h"
#include "game/scaffold/ScaffoldSync.h"
#include "game/session/GameManager.h"
#include "game/session/Season.h"
#include "game/shell/EggSkin.h"

#include <doctest/doctest.h>

#include <map>

namespace {

// What an event needs before it can come.
void Prepare(PlayingMember& host, const std::string& id) {
    host.Do([&] {
        std::vector<PlayerController*> crew = GameManager::GetAllPlayerControllers();
        if (id == "WealthRedistributionEvent")
            FinanceManager::Credit(crew[0]->steamId, 20000, "", "Reason_Slot_Win");
        if (id == "HappyHourEvent")
            FinanceManager::Credit(crew[0]->steamId, 20000, "", "Reason_Deposit_Payout");
        if (id == "ResourceShortageEvent") ResourcePricing::ServerRecordSold(ResourceType::EggTissue);
        if (id == "CleanupEvent")
            for (int i = 0; i < 13; ++i)
                NetworkServer::Spawn(Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Hammer"),
                                                 {float(i) - 6, 0.5f, -15}, {}));
        if (id == "ScaffoldBreakEvent")
            GameObject::Find<ScaffoldSync>()->ServerPlacePreBuilt(PieceType::Pole, {11, 0, 7}, 0, nullptr);
        if (id == "PizzaPartyEvent") crew[1]->player->ServerTeleport({0, 0, -22}, {});
        if (id == "CandyDropEvent") {
            Season::Set(Holiday::Halloween, false);
            while (!DailyTaskManager::IsGarageUnlocked("shop")) DebugConsole::RunCommand("order");
        }
    });
}

// Which events run here.
std::string Running(PlayingMember& member) {
    return member.Do([] {
        std::string running;
        for (const Ref<WorldEvent>& event : EventDirector::Instance()->Events())
            if (event->IsRunning()) running += event->EventId() + " ";
        return running;
    });
}

// What an event has put into the world, or changed in it, on this peer.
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
        crew.frameSeconds = 0.04;
        crew.RunUntil([&] { return guest.InWorld() && host.HasWorld(); }, 60);
        host.BeginShift();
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
        crew.RunUntil([&] { return Running(guest).find(id) != std::string::npos; }, 15);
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

TEST_CASE("each event begins by command, is the same for all, and leaves nothing behind" *
          doctest::test_suite("events")) {
    Facility facility;
    auto& [crew, host, guest] = facility;
    struct Event {
        const char *id, *traces;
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
        crew.RunUntil([&] { return Running(guest) == std::string(id) + " "; }, 15);
        crew.Run(0.5);
        CHECK(Traces(host) == traces);
        if (getenv("EGGSHIFT_PICTURES")) {
            if (id != std::string("PizzaPartyEvent")) guest.Stand({-14, 0, -12}, {0, 5, 0});
            crew.Run(3);
            TakePicture(crew, guest, id);
        }
        if (!endsItself) host.Do([] { EventDirector::Instance()->ServerEndAll("the test", false); });
        crew.RunUntil([&] { return Running(guest).empty(); }, 15);
        crew.Run(0.5);
        for (PlayingMember* member : {&host, &guest})
            CHECK(Traces(*member) ==
                  (id == std::string("CandyDropEvent") && member == &host ? "costume " : ""));
    }
}

TEST_CASE("some join in the midst of events, and the night ends all but the flood, also in a saved world" *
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
    crew.RunUntil([&] { return late.InWorld() && late.HasWorld(); }, 60);
    crew.Run(1);
    CHECK(Running(late) == Running(host));
    CHECK(Traces(late) == "dark outage hazard leaks boost costume pizza ");
    crew.Leave(late);

    facility.Sleep();
    crew.Run(1);
    CHECK(Running(host) == "PipeBurstEvent ");
    CHECK(Running(guest) == "PipeBurstEvent ");
    CHECK(Traces(guest) == "hazard leaks ");

    // The checkpoint knows which pipes leak; the next shift goes on with them.
    host.Do([] { SaveManager::Instance()->LoadCheckpoint(); });
    crew.RunUntil([&] { return host.Do(&SaveManager::LoadInProgress); }, 10);
    crew.RunUntil([&] { return host.HasWorld() && guest.HasWorld(); }, 60);
    crew.Run(1);
    CHECK(Running(guest) == "");
    host.BeginShift();
    crew.Run(1);
    CHECK(Running(guest) == "PipeBurstEvent ");
    CHECK(Traces(guest) == "hazard leaks ");
}

TEST_CASE("an egg that has had enough shakes and answers, each time differently, but not into the void" *
          doctest::test_suite("events")) {
    Facility facility;
    auto& [crew, host, guest] = facility;
    Prepare(host, "ScaffoldBreakEvent");
    auto isAnnounced = [&] { return guest.Do(&EventDirector::HeatEventLeadingIn); };
    auto fill = [&] { host.Do([] { AgitationManager::Instance()->AddToGauge(1000); }); };

    // Somebody bears no company: the egg must wait.
    facility.Force("ResourceShortageEvent");
    WorldEvent& shortage = host.Do(
        []() -> WorldEvent& { return *EventDirector::Instance()->FindEvent("ResourceShortageEvent"); });
    shortage.canBeOverlapped = false;
    fill();
    crew.Run(3);
    CHECK_FALSE(isAnnounced());
    host.Do([&] { EventDirector::Instance()->ServerEnd(shortage); });

    std::string before;
    host.Do([] { PADirector::Instance()->ServerClearQueue("the test"); });
    crew.RunUntil([&] { return !host.Do([] { return PADirector::Instance()->IsSpeaking(); }); }, 20);
    for (int round = 0; round < 3; ++round) {
        fill();
        crew.RunUntil(isAnnounced, 5);
        crew.RunUntil([&] { return !Running(guest).empty(); }, 20);
        std::string now = Running(guest);
        CHECK(now != before);
        CHECK(guest.Do(&EventDirector::HazardRunning));
        host.Do([] { EventDirector::Instance()->ServerEndAll("the test", false); });
        crew.Run(0.5);
        CHECK(guest.Do(&AgitationManager::Agitation01) <= 0.5f);
        before = now;
    }
    crew.RunUntil([&] { return host.Do([] { return PAHistory::TimesSaid("HeatMaxed"); }) == 1; }, 40);
}

TEST_CASE("a thousand days are planned, with events often enough to matter and rarely enough to work") {
    constexpr int Days = 1000;
    PlayerCrew crew(1);
    std::map<std::string, int> counts;
    int quiet = 0;
    crew.Host().Do([&] {
        EventDirector& director = *EventDirector::Instance();
        for (int day = 1; day <= Days; ++day) {
            director.ServerPlanDay();
            bool any = false;
            for (const Ref<WorldEvent>& event : director.Events()) {
                if (!director.IsPlannedToday(*event)) continue;
                any = true;
                ++counts[event->EventId()];
                EventHistory::Record(event->EventId(), day); // as if it had begun
                EventHistory::SpendRhythm(day);
            }
            quiet += !any;
            SaveManager::Instance()->SaveCheckpoint(); // the next day
        }
    });
    MESSAGE(quiet, " quiet days");
    for (auto& [id, count] : counts) {
        MESSAGE(id, ": ", count);
        CHECK(count > Days / 40);
    }
    CHECK(quiet > Days / 5);
    CHECK(quiet < Days / 2);
}
