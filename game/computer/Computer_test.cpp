// Computers and the apps on them. EGGSHIFT_PICTURES=FOLDER keeps the pictures there.
#include "engine/audio/AudioSource.h"
#include "engine/net/NetworkServer.h"
#include "engine/physics/Rigidbody.h"
#include "engine/render/Light.h"
#include "engine/ui/controls/Button.h"
#include "engine/ui/controls/InputField.h"
#include "game/apps/BalanceDisplayApp.h"
#include "game/apps/EfficiencyDisplayApp.h"
#include "game/broadcast/ObjectiveBanner.h"
#include "game/broadcast/PADirector.h"
#include "game/computer/TerminalAlarm.h"
#include "game/computer/testing/Desk.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/economy/FinanceManager.h"
#include "game/facility/BadgeReader.h"
#include "game/notices/TipPanel.h"
#include "game/notices/Tips.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/testing/TakePicture.h"
#include "game/words/LocalizationManager.h"

#include <doctest/doctest.h>
#include <set>

TEST_CASE("players at a computer use it like a mouse and a keyboard, and the others see the pointer") {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    Desk desk(crew, "crew-screen");
    desk.SitDown(guest);
    crew.Run(1);
    Vector3 onDesk = guest.Do([&] {
        const Transform& eyes = guest.Body()->ViewCamera()->transform;
        return eyes.Position() + eyes.Forward() * 0.5f;
    });
    host.Do([&] { // somebody has put a tool there
        GameObject& tool = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Pickaxe"), onDesk, {});
        tool.Get<Rigidbody>()->SetKinematic(true);
        NetworkServer::Spawn(tool);
    });
    crew.Run(0.5);
    host.Do([&] { desk.Station(host).GetBadgeReader()->ServerEvictBadge(); });
    crew.Run(1.5);
    TakePicture(crew, guest, "login");
    guest.Tap(Key::E); // puts the badge in again, from the seat
    crew.Run(2);
    CHECK(guest.Do([&] { return desk.Station(guest).IsBadgeInserted(); }));
    TakePicture(crew, guest, "crew-screen");

    // Even in the corner, the monitor's frame doesn't hide the pointer.
    guest.MoveMouse({3000, -3000});
    crew.Frame();
    CHECK(guest.Do([&] {
        const RectTransform& screen = *desk.Station(guest).GetAppContainer();
        auto& pointer = *screen.Parent()->transform.FindChild("Cursor")->gameObject.Get<RectTransform>();
        Vector3 corners[4];
        pointer.WorldCorners(corners);
        Vector3 nearTip = screen.transform.ToLocalPoint(Lerp(corners[1], corners[3], 0.4f));
        return screen.GetRect().Contains({nearTip.x, nearTip.y});
    }));

    int clicks = 0;
    InputField& field = guest.Do([&]() -> InputField& {
        Transform& screen = desk.Station(guest).GetAppContainer()->transform;
        GameObject& button = Instantiate(*Assets::LoadTemplate("Prefabs/Interface/Button"), &screen);
        button.Get<RectTransform>()->SetAnchoredPosition({300, 200});
        button.Get<Button>()->clicked.Add(button.Get<Button>(), [&] { ++clicks; });
        return *Instantiate(*Assets::LoadTemplate("Prefabs/Interface/InputField"), &screen).Get<InputField>();
    });
    desk.Click(guest, "Button");
    CHECK(clicks == 1);
    desk.PointAt(guest, "Button");
    guest.HoldButton();
    crew.Frame();
    desk.PointAt(guest, "InputField");
    guest.HoldButton("leftButton", false);
    crew.Run(0.5);
    CHECK(clicks == 1); // it was released elsewhere

    // A stick and a trigger do the same.
    auto cursor = [&](PlayingMember& member) {
        return member.Do([&] {
            return desk.Station(member).transform.ToLocalPoint(desk.Station(member).CursorWorldPosition());
        });
    };
    float left = cursor(guest).x;
    guest.Tilt("rightStick", {1, 0});
    crew.Run(0.2);
    guest.Tilt("rightStick", {});
    CHECK(cursor(guest).x < left - 0.05f); // the desk faces its user
    desk.PointAt(guest, "Button");
    guest.Press("rightTrigger"), crew.Frame();
    guest.Press("rightTrigger", false), crew.Run(0.1);
    CHECK(clicks == 2);

    // Both peers have the pointer in the same place, whatever clients say that aren't sitting there.
    host.Do([&] { desk.Station(host).Send<&ComputerStation::CmdSyncCursor>(Vector2(-400, 300)); });
    crew.Run(0.5);
    CHECK(Distance(cursor(host), cursor(guest)) < 0.001f);

    // Keys go to the selected text: E doesn't leave, and a name with markup stays as it was typed.
    desk.Click(guest, "InputField");
    guest.Tap(Key::E);
    guest.Do([] { Input::Current().Type("<b>egg"); });
    int strokes = 0, sounding = 0;
    for (int i = 0; i < 25; ++i) {
        crew.Frame();
        int now = guest.Do([] {
            return int(std::ranges::count_if(GameObject::FindAll<AudioSource>(), [](AudioSource* each) {
                return each->IsPlaying() && each->clip->name.starts_with("Key");
            }));
        });
        strokes += std::max(0, now - std::exchange(sounding, now));
    }
    CHECK(strokes == 1);
    CHECK(guest.Do([&] { return field.Text(); }) == "<b>egg");
    CHECK(host.Do([&] { return desk.Station(host).IsOccupied(); }));
    guest.Tap(Key::Escape);
    crew.Run(1);
    CHECK_FALSE(host.Do([&] { return desk.Station(host).IsOccupied(); }));
    CHECK_FALSE(guest.Do([&] { return field.IsSelected(); }));

    // The badge waits in the reader beside the screen.
    auto at = [&](Vector3 place) {
        return guest.Do([&] { return desk.Station(guest).GetBadgeReader()->transform.ToWorldPoint(place); });
    };
    Vector3 before = at({0, 0, 1.1f});
    guest.Stand({before.x, 0, before.z}, at({0, -0.08f, 0.035f}));
    crew.Run(0.8);
    guest.Tap(Key::E);
    crew.Run(1.5);
    CHECK_FALSE(guest.Do([&] { return desk.Station(guest).IsBadgeInserted(); }));
}

TEST_CASE("one key is enough to sit down at a desk and sign in, and to get up if there is nothing to do") {
    PlayerCrew crew(2);
    PlayingMember& guest = crew[1];
    guest.Do([] { // before that, each desk says what it is for
        std::set<std::string> names{""};
        for (auto* station : GameObject::FindAll<ComputerStation>()) {
            if (!station->GetBadgeReader()) continue;
            const Transform& name = *station->transform.FindChild("Monitor/Screen/Picture/Login/Name");
            CHECK(names.insert(*name.gameObject.Get<UiText>()->text).second);
        }
    });
    Desk desk(crew, "calming-station");
    auto [feet, screen] = guest.Do([&] {
        ComputerStation& station = desk.Station(guest);
        station.SetStatusMessage("Calming_NoJobs");
        return std::pair(station.ExitPoint()->Position(), station.GetAppContainer()->transform.Position());
    });
    auto sits = [&] {
        return guest.Do([&] { return Player::Local()->CurrentStation() == &desk.Station(guest); });
    };
    HeldItem& bucket = *crew.Host().Do([] { return FindItem("kit-bucket-1"); });
    HeldItem& chisel = *crew.Host().Do([] { return FindItem("kit-chisel-1"); });
    auto hang = [&](HeldItem& item, Vector3 place) {
        crew.Host().Do([&] {
            const Transform& station = desk.Station(crew.Host()).transform;
            item.ServerRecoverTo(station.ToWorldPoint(place), station.Rotation());
            item.gameObject.Get<Rigidbody>()->SetKinematic(true);
        });
    };
    auto press = [&](Vector3 aimed) {
        guest.Stand(feet, aimed);
        crew.Run(1);
        guest.Tap(Key::E);
        crew.Run(2);
    };
    hang(bucket, {0, 0.75f, -0.6f}); // behind the screen, where nobody can see it
    press(screen);
    CHECK(sits());
    CHECK(crew.Host().Do([&] { return desk.Station(crew.Host()).IsBadgeInserted(); }));
    guest.Tap(Key::E);
    crew.Run(1);
    CHECK_FALSE(sits());
    press(screen); // also with the badge in
    CHECK(sits());
    guest.Tap(Key::E);
    crew.Run(1);
    hang(bucket, {0, 0.78f, 0.3f});
    press(guest.Do([&] { return desk.Station(guest).transform.ToWorldPoint({0, 0.95f, 0.3f}); }));
    CHECK(bucket.holder);

    // From beside the desk, players can reach behind the screen.
    hang(chisel, {0, 0.78f, -0.19f});
    feet = guest.Do([&] { return desk.Station(guest).transform.ToWorldPoint({1.4f, 0, 0.2f}); });
    press(chisel.transform.Position());
    CHECK(chisel.holder);
}

TEST_CASE("players who look at a terminal's keyboard from the side don't take what is beyond the terminal") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    Desk terminal(crew, "records-terminal");
    auto at = [&](Vector3 place) {
        return host.Do([&] { return terminal.Station(host).transform.ToWorldPoint(place); });
    };
    Vector3 beyond = at({-1.2f, 0.06f, 0.2f});
    host.Do([&] { FindItem("kit-bucket-1")->ServerRecoverTo(beyond, {}); });
    host.Stand(at({0.9f, 0, 0.6f}), at({0, 1.09f, 0.41f}));
    crew.Run(1);
    host.Tap(Key::E);
    crew.Run(1);
    CHECK(host.Do([&] { return Player::Local()->CurrentStation() == &terminal.Station(host); }));
}

TEST_CASE("whoever joins finds the others at their computers") {
    PlayerCrew crew(2);
    Desk desk(crew, "crew-screen"), console(crew, "console-terminal");
    desk.SignIn(crew[1]);
    desk.SitDown(crew[1]);
    console.SitDown(crew.Host());
    PlayingMember& late = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return late.InWorld(); }, 30);
    crew.Run(1);
    CHECK(late.Do([&] { return late.Body(1)->CurrentStation() == &desk.Station(late); }));
    CHECK(late.Do([&] { return late.Body(0)->CurrentStation() == &console.Station(late); }));
    CHECK(late.Do([&] { return desk.Station(late).IsBadgeInserted(); }));
    CHECK(desk.On<EfficiencyDisplayApp>(late));
}

TEST_CASE("a screen shows who has earned how much") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    Desk desk(crew, "fleet-station");
    desk.SignIn(guest);
    desk.SitDown(guest);
    auto row = [&](int number) {
        return guest.Do([&] {
            const Transform& list = *desk.On<BalanceDisplayApp>(guest)->transform.FindChild("Body/Rows");
            std::string text;
            for (const char* part : {"Rank", "Name", "Score"})
                text +=
                    *list.Children()[size_t(number)]->FindChild(part)->gameObject.Get<UiText>()->text + " ";
            return text;
        });
    };
    host.Do([&] {
        FinanceManager::Credit(guest.Player()->steamId, 123456, "", "Reason_Deposit_Payout");
        FinanceManager::Debit(guest.Player()->steamId, 123456, "", "Reason_Shop_Purchase");
        FinanceManager::Credit(host.Player()->steamId, 1050, "", "Reason_Shredder_Payout");
    });
    crew.Run(2);
    CHECK(row(1) == "1 Worker 2 $1234.56 ");
    CHECK(row(2) == "2 Worker 1 $10.50 ");
    guest.Do([] { LocalizationManager::Instance()->SetLanguage("GERMAN"); });
    CHECK(row(1).starts_with("1 Mitarbeiter 2 "));
    TakePicture(crew, guest, "balance-screen");
}

TEST_CASE("an app is solved once, given up only by its user, used again, and closed on all peers") {
    PlayerCrew crew(3);
    PlayingMember &host = crew.Host(), &guest = crew[1], &other = crew[2];
    host.BeginShift();
    Desk desk(crew, "crew-screen");
    desk.SignIn(guest);
    desk.SitDown(guest);

    int solved = 0, cancelled = 0;
    auto* original =
        host.Do([&] { return Assets::LoadTemplate("Prefabs/Computer/CrewScreen")->Get<ComputerApp>(); });
    ComputerApp* app = host.Do([&] {
        auto* first = desk.On<ComputerApp>(host);
        desk.Station(host).CloseApp(first);
        return desk.Station(host).SpawnApp(
            original, 7, [&] { ++solved; }, [&] { ++cancelled; });
    });
    crew.Run(1);
    REQUIRE(desk.On<ComputerApp>(guest));
    CHECK(guest.Do([&] {
        return desk.Station(guest).gameObject.GetAllInChildren<EfficiencyDisplayApp>().size();
    }) == 1);
    CHECK(desk.On<ComputerApp>(guest)->Difficulty() == 3);
    CHECK(desk.On<ComputerApp>(guest)->IsLocalUser());
    CHECK_FALSE(desk.On<ComputerApp>(other)->IsLocalUser());

    other.Do([&] { desk.On<ComputerApp>(other)->Send<&ComputerApp::CmdRequestCancel>(); });
    crew.Run(0.5);
    CHECK(cancelled == 0);
    guest.Do([&] { desk.On<ComputerApp>(guest)->RequestCancel(); });
    crew.Run(0.5);
    CHECK(cancelled == 1);

    auto puzzles = [&] {
        return host.Do([&] {
            return ShiftSummaryManager::Instance()
                ->GetStatistics(guest.Player()->steamId)
                .work[size_t(WorkCategory::Puzzler)];
        });
    };
    host.Do([&] {
        desk.Station(host).OpenApp(app, 2, [&] { ++solved; });
        app->Complete(0.2f);
        app->Complete(0.2f);
        app->Cancel(0);
    });
    CHECK(solved == 0);
    crew.Run(0.5);
    CHECK(solved == 1);
    CHECK(cancelled == 1);
    CHECK(puzzles() == 1);
    crew.Run(0.5);
    std::string busiest = other.Do([&]() -> std::string {
        for (UiText* text : desk.On<ComputerApp>(other)->gameObject.GetAllInChildren<UiText>())
            if (text->gameObject.name == "Name") return text->text->c_str();
        return "";
    });
    CHECK(busiest == guest.Do([&] { return guest.Player()->DisplayName(); }));
    CHECK(desk.On<ComputerApp>(guest)->Difficulty() == 2);

    host.Do([&] { desk.Station(host).CloseApp(app); });
    crew.Run(1);
    CHECK_FALSE(desk.On<ComputerApp>(host));
    CHECK_FALSE(desk.On<ComputerApp>(guest));
}

TEST_CASE("an alarm lamp takes a moment to light up and to go out") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    auto& lamp = host.Do([]() -> TerminalAlarm& { return *GameObject::Find<TerminalAlarm>(); });
    auto shines = [&] {
        return host.Do([&] { return lamp.gameObject.GetInChildren<Light>()->IsEnabled(); });
    };
    CHECK_FALSE(shines());
    lamp.SetLit(true);
    crew.Run(0.3);
    CHECK(shines());
    lamp.SetLit(false);
    crew.Run(0.5);
    CHECK(shines());
    crew.Run(0.2);
    CHECK_FALSE(shines());
}

TEST_CASE("puzzles are dealt in turn, and make shopping cheaper") {
    for (auto [full, discounted] :
         {std::pair(999, 800), {1000, 800}, {5, 4}, {1, 1}, {0, 0}, {2000000000, 1600000000}})
        CHECK(ComputerApp::ShopDiscounted(full) == discounted);

    Peer peer{{}};
    Peer::Scope scope(peer);
    std::vector<Ref<ComputerApp>> templates;
    for (int day : {0, 0, 0, 2}) {
        templates.emplace_back(GameObject::Create("Puzzle").Add<ComputerApp>());
        templates.back()->appearDay = day;
    }
    std::map<const ComputerApp*, int> dealt;
    const ComputerApp* last = nullptr;
    for (int i = 0; i < 9; ++i) {
        const ComputerApp* now = ComputerApp::PickPuzzlePrefab(templates, 1);
        CHECK(now != last);
        ++dealt[last = now];
    }
    CHECK(dealt.size() == 3);
    for (auto [puzzle, times] : dealt) CHECK(times == 3);
    for (auto& each : templates) each->appearDay = 5;
    CHECK(ComputerApp::PickPuzzlePrefab(templates, 1));
    CHECK_FALSE(ComputerApp::PickPuzzlePrefab({}, 1));
}

// Texts in the world, by the names of their objects and of all parents.
static std::map<std::string, std::string> Signs(PlayingMember& member) {
    return member.Do([] {
        std::map<std::string, std::string> signs;
        for (UiText* text : GameObject::FindAll<UiText>()) {
            std::string path;
            for (const Transform* at = &text->transform; at; at = at->Parent())
                path = at->gameObject.name + "/" + at->gameObject.id + " " + path;
            if (text->text->find_first_of("0123456789") == std::string::npos) signs[path] += *text->text;
        }
        return signs;
    });
}

TEST_CASE("a language chosen in the middle of a game reaches every screen and sign") {
    PlayerCrew crew(1);
    auto speakGerman = [] { LocalizationManager::Instance()->SetLanguage("GERMAN"); };
    crew.Host().Do(speakGerman);
    PlayingMember& late = crew.Join();
    late.Do(speakGerman); // before there is a world
    crew.RunUntil([&] { return late.InWorld(); }, 30);
    crew.Run(1);
    std::map<std::string, std::string> signs = Signs(crew.Host());
    CHECK(signs.size() > 100);
    for (const auto& [path, words] : Signs(late)) {
        CAPTURE(path);
        if (!words.empty() && !signs[path].empty())
            CHECK(signs[path] == words); // some are only written when somebody looks at them
    }
}

TEST_CASE("tips and the announcer's words leave a computer's screen free for its user") {
    PlayerCrew crew(1);
    PlayingMember& player = crew.Host();
    Desk desk(crew, "item-shop");
    desk.SitDown(player);
    for (Vector2Int size : {Vector2Int(1280, 720), Vector2Int(1920, 1200)}) {
        player.Do([&] {
            Screen::SetSize(size.x, size.y);
            Tips::Show(size.x == 1280 ? "Tip_ToolboxFillerEmpty" : "Tip_Bucket");
            PADirector::Instance()->ServerAnnounce("ScaffoldAcquired");
        });
        crew.Run(3);
        player.Do([&] {
            Vector3 corners[4];
            desk.Station(player).GetAppContainer()->WorldCorners(corners);
            float edge = player.Body()->ViewCamera()->WorldToScreen(corners[0]).y;
            GameObject* overlays[] = {&GameObject::Find<TipPanel>()->slideRoot->gameObject,
                                      &GameObject::Find<ObjectiveBanner>()->box->gameObject};
            for (GameObject* overlay : overlays) {
                CAPTURE(overlay->name);
                overlay->Get<RectTransform>()->WorldCorners(corners);
                CHECK(corners[1].y > 20);
                CHECK(corners[1].y < edge + 5);
            }
        });
        crew.Run(12);
    }
}
