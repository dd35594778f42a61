// The end of the story, as seen by a crew of two.
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkServer.h"
#include "engine/services/Jpeg.h"
#include "engine/ui/events/EventSystem.h"
#include "game/broadcast/PADirector.h"
#include "game/cameras/timelapse/TimelapseCamera.h"
#include "game/creatures/chicken/ChickenBox.h"
#include "game/creatures/chicken/CookedChicken.h"
#include "game/creatures/chicken/CoopOven.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/daycycle/GameEndController.h"
#include "game/daycycle/SpeedrunTimer.h"
#include "game/economy/FinanceManager.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/hud/PlayerHUD.h"
#include "game/menus/GameMenu.h"
#include "game/menus/ending/EndCredits.h"
#include "game/menus/ending/EndStatRows.h"
#include "game/menus/ending/GameEndUI.h"
#include "game/notices/EyelidUI.h"
#include "game/notices/HudWaypoints.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/camera/CinematicSequence.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/testing/TakePicture.h"
#include "game/words/LocalizationManager.h"

#include <doctest/doctest.h>

TEST_CASE("a run's time is shown to the thousandth of a second") {
    struct {
        double seconds;
        const char* text;
    } cases[] = {{-5, "0:00.000"}, {61.25, "1:01.250"}, {3600, "1:00:00.000"}, {3725.25, "1:02:05.250"}};
    for (auto [seconds, text] : cases) CHECK(SpeedrunTimer::Format(seconds) == text);
}

TEST_CASE("the crew is thanked, falls asleep, and reads what it did") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    crew.AwaitWorlds();
    host.Do([&] { host.Player()->steamName = "Ada"; });
    host.Do([] {
        TimelapseCamera::StandIn() = [](const TimelapseCamera&) {
            return EncodeJpeg(std::vector<uint8_t>(64 * 64 * 4, 200), 64, 64, 85);
        };
    });
    host.BeginShift();
    crew.Run(20);
    double played = guest.Do([] { return SpeedrunTimer::Instance()->Elapsed(); });
    CHECK(played > 15);
    CHECK(std::abs(played - host.Do([] { return SpeedrunTimer::Instance()->Elapsed(); })) < 0.1);

    host.Do([] {
        BreakManager::Instance()->ServerBeginEndGame();
        GameEndController::Instance()->ServerEndGame(GameEnding::Cooked);
        GameEndController::Instance()->ServerEndGame(GameEnding::Escaped); // too late
    });
    CHECK(host.Do([] { return BreakManager::Clock()->Frozen(); }));
    PlayingMember& late = crew.Join();
    crew.RunUntil([&] { return !late.Error().empty(); }, 10);
    CHECK(late.Error() == "Error_StoryOver");
    crew.Leave(late);
    auto all = [&](auto condition) { return host.Do(condition) && guest.Do(condition); };
    crew.RunUntil([&] { return host.Body()->IsAsleep() && host.Body(1)->IsAsleep(); }, 30);
    crew.RunUntil([&] { return all([] { return CinematicSequence::AnyPlaying(); }); }, 10);
    CHECK(all([] { return GameObject::Find<PlayerHUD>()->hudGroup->alpha == 0; })); // before anything is seen
    crew.Run(2);
    CHECK(all([] { return GameEndController::Ending() == GameEnding::Cooked; }));
    CHECK(all([] { return !EyelidUI::Instance()->IsClosed(); })); // the view is elsewhere
    CHECK(all([] {                                                // and shows all of them
        return std::ranges::all_of(Player::All(), [](const Player* player) {
            Vector3 seen = Camera::Viewer()->WorldToViewport(player->WorldPosition());
            return seen.z > 0 && seen.x > 0 && seen.x < 1 && seen.y > 0 && seen.y < 1;
        });
    }));

    crew.Run(10);
    struct Shown {
        size_t teamRows, slots;
        std::string time;
        bool operator==(const Shown&) const = default;
    };
    auto read = [] {
        auto* screen = GameObject::Find<GameEndUI>();
        return Shown{screen->gameObject.GetAllInChildren<EndTeamStatRow>().size(),
                     screen->gameObject.GetAllInChildren<EndStatSlot>().size(), screen->speedrunText->text};
    };
    Shown shown = guest.Do(read);
    CHECK(shown == host.Do(read));
    CHECK(shown.teamRows == 3);
    CHECK(shown.slots == 10);
    std::vector<EndStatSlot*> slots = guest.Do([] { return GameObject::FindAll<EndStatSlot>(); });
    CHECK(std::ranges::none_of(slots, [](EndStatSlot* slot) { return slot->playerName->text->empty(); }));
    CHECK(shown.time.find("Time: 0:") == 0);
    CHECK(guest.Do([] { return GameObject::Find<GameEndUI>()->menu->alpha; }) == 0);
    for (double at : {2, 8, 20}) {
        TakePicture(crew, guest, fmt::format("end-{}", at));
        crew.Run(at);
    }
    crew.RunUntil([&] { return all([] { return GameObject::Find<GameEndUI>()->menu->alpha == 1; }); }, 90);
    CHECK(host.Do([] { return GameObject::Find<GameEndUI>()->timelapsePanel->alpha; }) == 1);
    CHECK(guest.Do([] { return GameObject::Find<GameEndUI>()->timelapsePanel->alpha; }) ==
          0); // which stores none
    for (const char* button : {"Save", "Leave"}) { // with a gamepad
        host.Press("dpad/right");
        crew.Run(0.2);
        host.Press("dpad/right", false);
        crew.Run(0.2);
        CHECK(host.Do([&] {
            const GameObject* selected = EventSystem::Current()->Selected();
            return selected && selected->name == button;
        }));
    }
    TakePicture(crew, host, "end-menu");

    // In the menu over it, a gamepad finds that menu's buttons, even if the mouse was left over the others.
    host.Press("start"), host.Press("start", false);
    crew.Run(0.5);
    for (int time = 0; time < 2; ++time) {
        host.PointAt({360, 40});
        host.MoveMouse({30, 0});
        crew.Run(0.2);
        host.Press("dpad/down"), host.Press("dpad/down", false);
        crew.Run(0.2);
        CHECK(host.Do([] {
            const GameObject* selected = EventSystem::Current()->Selected();
            return selected && selected->GetInParents<GameMenu>();
        }));
    }
}

TEST_CASE("players who lose the connection during the cooking come back, help and read the credits") {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.BeginShift();
    host.Do([] {
        FinanceManager::Credit(77, 16500, "Grace", "Reason_Deposit_Payout"); // who has left
        FinanceManager::Credit(78, 100, "", "Reason_Deposit_Payout");        // and so has Worker 4
        FinanceManager::Instance()->ServerNoteRoom(78, 3);
        BreakManager::Instance()->ServerBeginEndGame();
        GameObject::Find<CoopOven>()->ServerCook();
    });
    crew.Run(2);
    guest.transport.Line().loss = 1;
    guest.Do([] { MyNetworkManager::Instance()->StopClient(); });
    PlayingMember& stranger = crew.Join();
    crew.RunUntil([&] { return !stranger.Error().empty(); }, 10);
    CHECK(stranger.Error() == "Error_StoryOver");
    crew.Leave(stranger);

    auto isReady = [] { return GameObject::Find<ChickenBox>() && GameObject::Find<ChickenBox>()->IsReady(); };
    crew.RunUntil([&] { return host.Do(isReady); }, 30);
    guest.transport.Line().loss = 0.05;
    guest.Do([&] { MyNetworkManager::Instance()->Join(host.transport.Host()); });
    SUBCASE("while the others wait") {
        crew.RunUntil([&] { return guest.InWorld() && guest.Do(isReady); }, 30);
        crew.AwaitWorlds();
        crew.Run(1);
        auto oven = [] {
            const Transform& oven = GameObject::Find<CoopOven>()->transform;
            return std::pair(oven.FindChild("Hatch")->Position(),
                             oven.FindChild("Door")->ToWorldPoint({0, 1, 0}));
        };
        CHECK(Distance(guest.Do(oven).first, host.Do(oven).first) < 0.01f);
        CHECK(Distance(guest.Do(oven).second, host.Do(oven).second) < 0.01f);
        TakePicture(crew, guest, "back-at-the-oven", {1.5f, 2.4f, 29.5f}, {-5.2f, 1.2f, 27});

        int index = guest.Player()->index;
        host.Do([&] {
            host.Body(index)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(
                GameObject::Find<CookedChicken>());
        });
        Vector3 crate =
            guest.Do([] { return GameObject::Find<ChickenBoxInteractable>()->transform.Position(); });
        guest.Stand(crate + Vector3(1.7f, -0.13f, 0), crate + Vector3(0, 0.7f, 0));
        crew.Run(1);
        CHECK(guest.Do([] { return HudWaypoints::IsShowing("chicken-box"); })); // until it is packed
        guest.Tap(Key::E);
    }
    SUBCASE("as the end begins") {
        auto isLetIn = [] { // the host hasn't noticed the lost connection yet
            const std::vector<Connection*>& all = NetworkServer::Connections();
            return all.size() == 3 && all.back()->IsAuthenticated();
        };
        crew.RunUntil([&] { return host.Do(isLetIn); }, 10);
        host.Do([] { GameEndController::Instance()->ServerEndGame(GameEnding::Cooked); });
    }
    auto names = [&](PlayingMember& member) {
        std::set<std::string> names;
        for (EndStatSlot* slot : member.Do([] { return GameObject::FindAll<EndStatSlot>(); }))
            names.insert(slot->playerName->text);
        return names;
    };
    guest.Do([] { LocalizationManager::Instance()->SetLanguage("GERMAN"); });
    crew.RunUntil([&] { return names(guest).size() == 4; }, 60);
    for (const char* name : {"Grace", "Mitarbeiter 1", "Mitarbeiter 4"}) CHECK(names(guest).contains(name));
    for (const char* name : {"Grace", "Worker 1"}) CHECK(names(host).contains(name));
    CHECK(guest.Do([] { // so are the credits
        return std::ranges::any_of(GameObject::Find<EndCredits>()->gameObject.GetAllInChildren<UiText>(),
                                   [](UiText* line) { return *line->text == "Ein Lautsprecher"; });
    }));
    crew.Run(4);
    TakePicture(crew, guest, "end-of-three");
}

TEST_CASE("the credits stay until the player leaves, even when the host has seen enough") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    crew.AwaitWorlds();
    auto leave = [] { GameManager::Instance()->BackToMenu(); };
    auto screen = [] { return GameObject::Find<GameEndUI>(); };
    auto end = [&](GameEnding ending) {
        host.Do([&] { GameEndController::Instance()->ServerEndGame(ending); });
        crew.RunUntil([&] { return guest.Do(&GameEndController::Ending) == ending; }, 5);
    };
    SUBCASE("while they roll") {
        end(GameEnding::Escaped);
        crew.RunUntil([&] { return guest.Do([&] { return screen()->group->alpha == 1; }); }, 30);
        host.Do(leave);
    }
    SUBCASE("before the last scene") {
        crew.Run(3); // the loading screen has gone
        end(GameEnding::Cooked);
        host.Do(leave);
        crew.RunUntil([&] { return guest.Do(&CinematicSequence::AnyPlaying); }, 8);
        CHECK(guest.Do([] { return GameObject::Find<PlayerHUD>()->hudGroup->alpha; }) == 0);
    }
    crew.RunUntil([&] { return !host.Do(&NetworkServer::IsActive); }, 5);
    crew.RunUntil([&] { return guest.Do([&] { return screen() && screen()->menu->alpha == 1; }); }, 90);
    TakePicture(crew, guest, "end-alone");
    guest.Do(leave);
    crew.RunUntil([&] { return !guest.Do(&NetworkClient::IsActive); }, 5);
    CHECK(guest.Error().empty());
}
