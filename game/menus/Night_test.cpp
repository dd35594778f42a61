// A night as a player sees it. With EGGSHIFT_PICTURES=FOLDER pictures stay there.
#include "engine/objects/GameObject.h"
#include "engine/render/Graphics.h"
#include "engine/render/Screen.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/DayClock.h"
#include "game/daycycle/DreamEggLedger.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/economy/FinanceManager.h"
#include "game/hud/HudWaypoints.h"
#include "game/menus/ShiftCompleteUI.h"
#include "game/menus/SleepScreen.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

static void TakePicture(PlayerCrew& crew, PlayingMember& member, const char* name) {
    const char* folder = getenv("EGGSHIFT_PICTURES");
    if (!folder) return;
    member.Do([&] {
        Graphics::Open();
        Screen::SaveNextFrame(std::string(folder) + "/" + name + ".png");
    });
    crew.Frame();
    member.Do([] { Graphics::Close(); });
}

TEST_CASE("a shift ends: dreams, results, and a key that is held") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    host.BeginShift();
    crew.Run(2);
    auto shownOrder = [&] { return guest.Do([] { return DailyTaskManager::Instance()->Progress(); }); };
    host.Do([&] {
        DailyTaskManager::ServerReport(WorkOrderVerb::PeelShell, 6);
        FinanceManager::Credit(guest.Player()->steamId, 123456, "", "Reason_Deposit_Payout");
    });
    crew.Run(1);
    CHECK(shownOrder() == 6);
    CHECK(guest.Do([] { return HudWaypoints::IsShowing("egg"); }));
    TakePicture(crew, guest, "order");
    host.Do([&] {
        DailyTaskManager::ServerReport(WorkOrderVerb::PeelShell, 60);
        ShiftSummaryManager::ServerReportWork(guest.Player()->steamId, WorkCategory::Mine, 400);
    });
    crew.Run(1.5);
    TakePicture(crew, guest, "order-done");
    crew.Run(3);
    CHECK_FALSE(guest.Do([] { return HudWaypoints::IsShowing("egg"); }));
    CHECK(guest.Do([] { return HudWaypoints::IsShowing("shop"); }));
    CHECK(guest.Do([] { return HudWaypoints::IsShowing("deposit"); }));
    TakePicture(crew, guest, "order-next");

    host.Do([] { BreakManager::Clock()->SetTime(13, 0); });
    crew.Run(0.5);
    host.Do([&] {
        ShiftSummaryManager::ServerReportWork(host.Player()->steamId, WorkCategory::Mine, 150);
        BreakManager::Clock()->SetTime(20, 0);
    });
    crew.Run(0.5);
    host.Do([&] { host.Body(1)->ServerSleepInBed({}, 0, true); });
    crew.Run(7);
    TakePicture(crew, guest, "dream");
    CHECK(guest.Do([] { return SleepScreen::IsCovering(); }));
    CHECK_FALSE(host.Do([] { return SleepScreen::IsCovering(); }));
    guest.Do([] {
        for (int i = 0; i < 5; ++i) DreamEggLedger::Instance()->ReportCrackedEgg();
    });

    auto reads = [](PlayingMember& member) {
        return member.Do([] { return ShiftSummaryManager::Instance()->IsPresented(); });
    };
    crew.RunUntil([&] { return reads(guest); }, 60);
    for (int second = 0; second < 40; second += 8) {
        crew.Run(8);
        TakePicture(crew, guest, ("results-" + std::to_string(second)).c_str());
    }

    // Everybody holds the key.
    for (PlayingMember* member : {&host, &guest}) {
        CHECK(reads(guest));
        member->Hold(Key::Space);
        crew.Run(1.5);
        member->Release(Key::Space);
    }
    crew.Run(1);
    CHECK_FALSE(reads(guest));
    crew.Run(2);
    CHECK_FALSE(guest.Do([] { return SleepScreen::IsCovering(); }));
    CHECK(guest.Player()->balanceCents == 2000 + 123456 + 1000 + 6223);
}
