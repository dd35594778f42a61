// The facility's own events, with its crew.
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/DayClock.h"
#include "game/devtools/DebugConsole.h"
#include "game/economy/FinanceManager.h"
#include "game/economy/ResourcePricing.h"
#include "game/events/EventDirector.h"
#include "game/events/EventHistory.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/player/testing/TakePicture.h"
#include "game/session/GameManager.h"
#include "game/session/Season.h"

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
        if (id == "PizzaPartyEvent") crew[1]->player->ServerTeleport({0, 0, -22}, {});
        if (id == "CandyDropEvent") {
            Season::Set(Holiday::Halloween, false);
            while (!DailyTaskManager::IsGarageUnlocked("shop")) DebugConsole::RunCommand("order");
        }
    });
}

// Which events run here, by their numbers.
std::string Running(PlayingMember& member) {
    return member.Do([] {
        std::string running;
        const auto& events = EventDirector::Instance()->Events();
        for (size_t i = 0; i < events.size(); ++i)
            if (events[i]->IsRunning()) running += fmt::format("{} ", i);
        return running;
    });
}
}

TEST_CASE("a crew lives through each event, and some join, leave and sleep in its midst" *
          doctest::test_suite("events")) {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    PlayingMember& guest = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    host.BeginShift();
    host.Do([] { BreakManager::Clock()->SetTime(12, 30); });
    crew.Run(0.5);
    size_t count = host.Do([] { return EventDirector::Instance()->Events().size(); });
    for (size_t i = 0; i < count; ++i) {
        Ref<WorldEvent> event = host.Do([&] { return EventDirector::Instance()->Events()[i]; });
        std::string id = event->EventId(), number = fmt::format("{} ", i);
        CAPTURE(id);
        Prepare(host, id);
        crew.Run(0.5);
        if (!host.Do([&] { return EventDirector::Instance()->ServerDebugRunExclusive(*event); })) {
            MESSAGE(id, " can't run");
            continue;
        }
        crew.RunUntil([&] { return Running(guest) == number; }, 10);
        CHECK(Running(host) == number);
        if (id != "PizzaPartyEvent") guest.Stand({-14, 0, -12}, {0, 5, 0});
        crew.Run(3);
        TakePicture(crew, guest, id);
        host.Do([&] { EventDirector::Instance()->ServerEnd(*event); });
        crew.Run(1);
        CHECK(Running(guest) == "");
    }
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
