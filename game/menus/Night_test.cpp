// A night as a player sees it. With EGGSHIFT_PICTURES=FOLDER, pictures are saved there.
#include "engine/data/Files.h"
#include "engine/net/testing/LyingHost.h"
#include "engine/objects/GameObject.h"
#include "engine/testing/TemporaryFolder.h"
#include "engine/ui/canvas/Canvas.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiText.h"
#include "game/broadcast/ObjectiveBanner.h"
#include "game/broadcast/PADirector.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/DayClock.h"
#include "game/daycycle/DreamEggLedger.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/economy/FinanceManager.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/hud/BedtimeUI.h"
#include "game/hud/GameInfoUI.h"
#include "game/hud/ShiftBoard.h"
#include "game/menus/DreamEgg.h"
#include "game/menus/DreamUI.h"
#include "game/menus/GameMenu.h"
#include "game/menus/RollingFigure.h"
#include "game/menus/ShiftCompleteUI.h"
#include "game/menus/SleepScreen.h"
#include "game/notices/EyelidUI.h"
#include "game/notices/HudWaypoints.h"
#include "game/notices/SaveNoticeUI.h"
#include "game/notices/TipPanel.h"
#include "game/notices/testing/Told.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/TakePicture.h"
#include "game/save/SaveManager.h"
#include "game/settings/Settings.h"
#include "game/words/LocalizedText.h"

#include <doctest/doctest.h>

TEST_CASE("a shift ends: dreams, results, and a key to hold") {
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
    CHECK(guest.Do([] { return HudWaypoints::IsShowing("first-tools"); }));
    TakePicture(crew, guest, "order");
    host.Stand({-16.4f, 0, -24.2f}, {-18, 1.2f, -24.2f}); // at the shop's computer
    host.Do([&] {
        DailyTaskManager::ServerReport(WorkOrderVerb::PeelShell, 60);
        ShiftSummaryManager::ServerReportWork(host.Body(1)->Owner(), WorkCategory::Mine, 400);
        uint64_t id = guest.Player()->steamId;
        CHECK(ShiftSummaryManager::Instance()->GetLifetimeWork(id)[size_t(WorkCategory::Mine)] == 400);
    });
    crew.Run(1.5);
    TakePicture(crew, guest, "order-done");
    crew.Run(3);
    CHECK(guest.Do([] { return HudWaypoints::IsShowing("shop"); }));
    CHECK_FALSE(host.Do([] { return HudWaypoints::IsShowing("shop"); })); // no mark for those already there
    TakePicture(crew, guest, "order-next");

    host.Do([] { BreakManager::Clock()->SetTime(13, 0); });
    crew.Run(0.5);
    guest.Stand({0, 0, -13}, {0, 3.7, -18});
    crew.Run(2);
    TakePicture(crew, guest, "board");
    host.Do([&] {
        ShiftSummaryManager::ServerReportWork(host.Player()->steamId, WorkCategory::Mine, 150);
        BreakManager::Clock()->SetTime(20, 0);
    });
    crew.Run(1);
    auto board = [&] { return guest.Do([] { return GameObject::Find<ShiftBoard>()->phase->Shown(); }); };
    crew.RunUntil([&] { return board() == "SLEEP"; }, 5);

    // Two steps lead to a player's own bed: first its room, then the bed itself.
    auto leads = [&] { return guest.Do([] { return HudWaypoints::IsShowing("quarters"); }); };
    CHECK(leads());
    CHECK(guest.Do([] { // and the shop's mark is hidden
        return GameObject::Find<HudWaypoints>()->gameObject.GetAllInChildren<UiText>().size();
    }) == 1);
    CHECK(LastTip(guest) == "Tip_GoToBed");
    CHECK(guest.Do([] { // in time to walk there
        const auto& card = *GameObject::Find<BedtimeUI>();
        return card.gameObject.Get<CanvasGroup>()->alpha > 0.9f && !card.text->text->empty();
    }));
    TakePicture(crew, guest, "bedtime");
    guest.Stand({4.4f, 0, -20.7f}, {9, 0.6f, -21});
    crew.Run(6); // longer than an ordinary mark stays after arrival
    CHECK(leads());
    TakePicture(crew, guest, "own-bed");
    host.Do([&] { host.Body(1)->ServerSleepInBed({}, 0, true); });
    crew.Run(7);
    CHECK_FALSE(leads());
    CHECK(guest.Do([] { // the night sets the clock back, but closed eyes don't see it
        auto order = [](const auto* part) { return part->gameObject.template Get<Canvas>()->order; };
        return order(GameObject::Find<EyelidUI>()) > order(GameObject::Find<GameInfoUI>());
    }));
    CHECK(guest.Do([] { return SleepScreen::IsCovering(); }));
    CHECK_FALSE(host.Do([] { return SleepScreen::IsCovering(); }));
    CHECK(host.Do([] { // players who are up know that a friend is waiting for them
        return GameObject::Find<BedtimeUI>()->text->text->find("1 of 2 in bed") != std::string::npos;
    }));
    TakePicture(crew, host, "bedtime-last");
    auto hint = [&] { return guest.Do([] { return *GameObject::Find<DreamUI>()->hintText->text; }); };
    CHECK(hint().ends_with("Click"));
    TakePicture(crew, guest, "dream-begin");
    for (bool opens : {true, false}) { // a look at the menu doesn't take the dream's pointer away
        guest.Tap(Key::Escape);
        crew.Run(0.5);
        CHECK(guest.Do(&GameMenu::IsOpen) == opens);
    }
    for (int egg = 0; egg < 5; ++egg) {
        for (int hit = 0; hit < 3; ++hit) {
            guest.PointAt(guest.Do([] {
                Vector3 place = GameObject::Find<DreamEgg>()->transform.Position();
                return Vector2(place.x, place.y);
            }));
            crew.Run(0.1);
            guest.Click();
            crew.Run(0.1);
            if (egg == 4 && hit == 1) TakePicture(crew, guest, "dream");
        }
        crew.Run(0.2);
    }
    CHECK(guest.Do([] { return DreamEggLedger::Instance()->DreamEggs(); }) == 5);
    CHECK(hint() == "");

    auto reads = [](PlayingMember& member) {
        return member.Do([] { return ShiftSummaryManager::Instance()->IsPresented(); });
    };
    crew.RunUntil([&] { return reads(guest); }, 120); // the host waits for the gas
    for (int second = 0; second < 40; second += 8) {
        crew.Run(8);
        TakePicture(crew, guest, ("results-" + std::to_string(second)).c_str());
    }
    // Whole dollars, of $61.73 on top of $1,234.56.
    CHECK(guest.Do([] { return *GameObject::Find<ShiftCompleteUI>()->bonusText->text == "$61"; }));
    CHECK(guest.Do([] { return *GameObject::Find<ShiftCompleteUI>()->earnedText->text; }) ==
          RollingFigure::FixedWidth("$1,296", "$1,296"));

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
    CHECK(board() == "     ");
    CHECK(guest.Player()->balanceCents == 2000 + 123456 + 6173);
}

TEST_CASE("players who click all night dream up about a third of the day's income") {
    PlayerCrew crew(2);
    crew.frameSeconds = 0.06;
    PlayingMember &host = crew.Host(), &guest = crew[1];
    host.BeginShift();
    crew.Run(2);
    host.Do([] { BreakManager::Clock()->SetTime(20, 0); });
    crew.Run(0.5);
    host.Do([&] { host.Body(1)->ServerSleepInBed({}, 0, true); });
    auto egg = [&] { return guest.Do([] { return GameObject::Find<DreamEgg>(); }); };
    crew.RunUntil([&] { return egg(); }, 10);
    while (!guest.Do(&BreakManager::GasTriggered)) {
        if (egg()) {
            Vector3 place = egg()->transform.Position();
            guest.PointAt({place.x, place.y});
            guest.Click();
        }
        crew.Run(0.12);
    }
    int cracked = host.Do([&] { return DreamEggLedger::Instance()->TonightCount(guest.Player()->steamId); });
    CHECK(cracked > 25);
    CHECK(cracked < 40);
    CHECK(cracked == guest.Do([] { return DreamEggLedger::Instance()->DreamEggs(); }));
}

TEST_CASE("any crew's results fit on the screen, and go away when everybody has read them") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.Run(1);
    auto hidden = [] { // how much of the players' earnings the chart covers
        const ShiftCompleteUI& results = *GameObject::Find<ShiftCompleteUI>();
        Vector3 chart[4], earnings[4];
        results.graphGroup->gameObject.Get<RectTransform>()->WorldCorners(chart);
        results.content->transform.FindChild("Rows")->gameObject.Get<RectTransform>()->WorldCorners(earnings);
        return earnings[2].x - chart[0].x;
    };
    float most = -1000;
    for (const char* mode : {"busy", "solo"}) {
        host.Do([&] { ShiftSummaryManager::Instance()->ServerSimulate(mode); });
        crew.Run(3);
        TakePicture(crew, host, (std::string("results-begin-") + mode).c_str());
        host.Tap(Key::E); // in a hurry
        for (double end = crew.Now() + 5; crew.Now() < end; crew.Frame()) most = Max(most, host.Do(hidden));
        TakePicture(crew, host, (std::string("results-") + mode).c_str());
        host.Hold(Key::Space);
        crew.Run(1.5);
        host.Release(Key::Space);
        crew.Run(1);
        CHECK_FALSE(host.Do([] { return ShiftSummaryManager::Instance()->IsPresented(); }));
    }
    CHECK(most < 0);
    CHECK(host.Player()->balanceCents == 2000);

    // A modified host could claim that a shift took years.
    host.Do([] {
        ShiftSummaryManager& manager = *ShiftSummaryManager::Instance();
        LyingHost::Tell(manager, 0, std::string(R"({"graphMinutes": [0, 1000000]})"));
        LyingHost::Tell(manager, 1, true);
    });
    crew.Run(0.2);
    CHECK(host.Do([] {
        return GameObject::Find<ShiftCompleteUI>()->gameObject.GetAllInChildren<UiText>(true).size();
    }) < 100);
}

TEST_CASE("on easy nights, the results can be read in front of the world") {
    TemporaryFolder folder("easy");
    WriteFile(folder / "settings.json", AsBytes(R"({"chillMode": 1})"));
    CrewMember::hostFolder = folder.path;
    PlayerCrew crew(1);
    CrewMember::hostFolder.clear();
    PlayingMember& host = crew.Host();
    host.BeginShift();
    crew.Run(1);
    auto hides = [&](auto* part) { // the display, and what the announcer is saying
        return host.Do([&] { return part->gameObject.template Get<Canvas>()->forcedOff; });
    };
    auto* clock = host.Do([] { return GameObject::Find<GameInfoUI>(); });
    auto* banner = host.Do([] { return GameObject::Find<ObjectiveBanner>(); });
    host.Do([] { BreakManager::Clock()->SetTime(20, 0); });
    crew.RunUntil([&] { return host.Do([] { return ShiftSummaryManager::Instance()->IsPresented(); }); }, 20);
    crew.Run(3);
    TakePicture(crew, host, "easy-night");
    CHECK((hides(clock) && hides(banner)));
    SUBCASE("and then the display again") {
        host.Do([] { ShiftSummaryManager::Instance()->SetLocalReady(true); });
        crew.Run(1);
    }
    SUBCASE("and the next game's display is there, even for players who leave in the middle") {
        host.Tap(Key::Escape);
        crew.Run(0.5);
        host.Do([] {
            MyNetworkManager::Instance()->StopHost();
            MyNetworkManager::Instance()->StartLanHost();
        });
        crew.RunUntil([&] { return host.InWorld(); }, 10);
        crew.Run(1);
        clock = host.Do([] { return GameObject::Find<GameInfoUI>(); });
        banner = host.Do([] { return GameObject::Find<ObjectiveBanner>(); });
    }
    CHECK_FALSE((hides(clock) || hides(banner)));
}

TEST_CASE("players who wake up read whether the world was saved") {
    TemporaryFolder folder("night");
    CrewMember::hostFolder = folder.path;
    PlayerCrew crew(1);
    CrewMember::hostFolder.clear();
    PlayingMember& host = crew.Host();
    auto sleep = [&] {
        host.BeginShift();
        crew.Run(1);
        host.Do([] { BreakManager::Clock()->SetTime(20, 0); });
        crew.Run(1);
        auto isSpeaking = [] { return PADirector::Instance()->IsSpeaking(); };
        CHECK(host.Do(isSpeaking)); // about bedtime
        host.Do([&] { host.Body()->ServerSleepInBed({}, 0, true); });
        crew.RunUntil([&] { return host.Do([] { return ShiftSummaryManager::Instance()->IsPresented(); }); },
                      20);
        CHECK_FALSE(host.Do(isSpeaking));
        host.Do([] { ShiftSummaryManager::Instance()->SetLocalReady(true); });
    };
    auto isSeen = [&] {
        return host.Do([] { return GameObject::Find<SaveNoticeUI>()->canvasGroup->alpha > 0.9f; });
    };
    sleep();
    crew.RunUntil(isSeen, 20);
    TakePicture(crew, host, "saved");
    CHECK(host.Do(&SaveManager::Today) == 1);
    crew.Run(5);
    CHECK_FALSE(isSeen());

    WriteFile(folder / "world_slot0.json.tmp/in-the-way", {});                // as if the disk were full
    host.Do([] { SettingsManager::Instance()->GetSettings().showTips = 0; }); // this is no tip
    sleep();
    auto isTold = [] { return GameObject::Find<TipPanel>()->label->Id() == "Tip_SaveFailed"; };
    crew.RunUntil([&] { return host.Do(isTold); }, 60); // after other tips
    CHECK_FALSE(isSeen());
}
