// Text terminals. EGGSHIFT_PICTURES=FOLDER keeps the pictures there.
#include "engine/input/Input.h"
#include "engine/net/testing/LyingHost.h"
#include "engine/ui/canvas/UiText.h"
#include "game/apps/terminal/BrickApp.h"
#include "game/apps/terminal/ConsoleApp.h"
#include "game/apps/terminal/CrewHistory.h"
#include "game/apps/terminal/ListTerminalApp.h"
#include "game/computer/testing/Desk.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/economy/FinanceManager.h"
#include "game/input/InputRebinding.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/TakePicture.h"

#include <doctest/doctest.h>

static std::string ScreenOf(Desk& desk, PlayingMember& member) {
    return member.Do([&]() -> std::string {
        return desk.Station(member)
            .gameObject.GetInChildren<TerminalApp>()
            ->gameObject.Get<UiText>()
            ->text->c_str();
    });
}

TEST_CASE("letters line up in columns, even wide ones") {
    using namespace TerminalText;
    CHECK(Fit("", 3) == "   ");
    CHECK(Fit("abcdef", 3) == "abc");
    CHECK(Fit("卵の殻", 5) == "卵の ");
    CHECK(Width("éж卵") == 4);
    CHECK(Columns({{"a", 3}, {"bcd", 2}}) == "a  bc");
    CHECK(Wrap("", 10).empty());
    CHECK(Wrap("one two three", 8) == std::vector<std::string>{"one two", "three"});
    CHECK(Wrap("incomprehensible", 5) == std::vector<std::string>{"incomprehensible"});
    CHECK(Wrap("卵は大きい egg", 6) == std::vector<std::string>{"卵は大", "きい", "egg"});
    CHECK(Clock(3725) == "01:02:05");
    CHECK(Clock(90000) == "25:00:00");
}

TEST_CASE("the facility remembers the same crews in every game") {
    const auto& crews = OlderCrew::All();
    REQUIRE(crews.size() == 3375);
    const std::pair<size_t, std::pair<int, int>> known[] = {
        {0, {162238, 4}},  {1, {162185, 3}},   {2, {162134, 4}},   {3, {162079, 4}},
        {41, {160236, 0}}, {117, {156584, 0}}, {2230, {54840, 0}}, {3371, {162, 4}},
        {3372, {113, 4}},  {3373, {68, 4}},    {3374, {16, 4}}};
    for (auto& [row, crew] : known) {
        CHECK(crews[row].team == crew.first);
        if (crew.second) CHECK(crews[row].size == crew.second);
    }
}

TEST_CASE("everyone sees what is read at a terminal, and nobody else can turn its pages") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    Desk records(crew, "records-terminal"), mail(crew, "mail-terminal");
    auto shows = [](Desk& desk, PlayingMember& member, const char* text) {
        return ScreenOf(desk, member).find(text) != std::string::npos;
    };
    host.Stand({23.4f, 0, 3.4f}, {24.4f, 1.4f, 1.7f});
    crew.Run(0.5);
    CHECK(shows(records, host, "Nobody is logged in"));
    records.SitDown(guest);
    crew.Run(1);
    TakePicture(crew, guest, "records");

    auto strike = [&](std::initializer_list<Key> keys) {
        for (Key key : keys) guest.Tap(key), crew.Frame();
        crew.Run(0.3);
    };
    strike({Key::S, Key::DownArrow, Key::S, Key::S, Key::S, Key::Enter});
    for (PlayingMember* member : {&guest, &host}) {
        CHECK(shows(records, *member, "Crew 162,079"));
        CHECK(shows(records, *member, "0006/3377"));
    }
    TakePicture(crew, guest, "records-crew");
    TakePicture(crew, host, "records-watched");
    host.Do([&] {
        records.On<ListTerminalApp>(host)->Send<&ListTerminalApp::CmdSetListView>(1, 0, 0, 0, false);
    });
    strike({Key::Backspace, Key::D, Key::A});
    CHECK(shows(records, host, "0006/3377")); // each tab keeps its place

    // The next user begins at the top.
    records.StandUp(guest);
    CHECK_FALSE(shows(records, host, "0006/3377"));
    records.SitDown(guest);
    crew.Run(1);
    CHECK(shows(records, guest, "0001/3377"));

    records.StandUp(guest);
    mail.SitDown(guest);
    crew.Run(1);
    CHECK(shows(mail, guest, "Nobody has written to you"));
    strike({Key::D, Key::Space});
    CHECK(shows(mail, guest, "Being written"));
    TakePicture(crew, guest, "mail");

    // Whatever tab a modified host names, spectators see one that exists.
    mail.StandUp(guest);
    mail.SitDown(host);
    crew.Run(1);
    constexpr int OpenTab = 8; // among the fields of the app
    for (int tab : {INT32_MAX, INT32_MIN, 1}) {
        guest.Do([&] { LyingHost::Tell(*mail.On<ListTerminalApp>(guest), OpenTab, tab); });
        crew.Run(0.1);
        CHECK(shows(mail, guest, tab < 0 ? "Nobody has written to you" : "0001/"));
    }
}

TEST_CASE("terminals obey players who have chosen other controls") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    Desk records(crew, "records-terminal");
    auto shows = [&](const char* text) { return ScreenOf(records, host).find(text) != std::string::npos; };
    auto press = [&](const char* button) {
        host.Press(button), crew.Run(0.1);
        host.Press(button, false), crew.Run(1);
    };
    for (const char* crouch : {"buttonSouth", "buttonEast"}) { // which leaves while B doesn't jump
        host.Do([&] {
            InputRebinding::Apply(fmt::format(R"({{"bindings":[
                {{"action":"","id":"gameplay-move-key-up","path":"<Keyboard>/e"}},
                {{"action":"","id":"gameplay-move-key-left","path":"<Keyboard>/s"}},
                {{"action":"","id":"gameplay-move-key-down","path":"<Keyboard>/d"}},
                {{"action":"","id":"gameplay-move-key-right","path":"<Keyboard>/f"}},
                {{"action":"","id":"gameplay-jump-pad","path":"<Gamepad>/buttonEast"}},
                {{"action":"","id":"gameplay-crouch-pad","path":"<Gamepad>/{}"}}]}})",
                                              crouch));
        });
        records.SitDown(host);
        crew.Run(1);
        for (auto [key, row] : {std::pair(Key::D, "0002/3377"),
                                {Key::D, "0003/3377"},
                                {Key::E, "0002/3377"},
                                {Key::F, "0001/0020"},
                                {Key::S, "0002/3377"}}) {
            host.Tap(key);
            crew.Run(0.3);
            CHECK_MESSAGE(shows(row), int(key));
        }
        press("buttonEast");
        CHECK(shows("Crew 162,294"));
        press("buttonSouth");
        CHECK(shows("Nobody is logged in"));
    }
}

TEST_CASE("the console answers what is typed there, and does what it was asked to after a while") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    host.BeginShift();
    Desk console(crew, "console-terminal");
    host.Stand({25.6f, 0, 3.2f}, {26.4f, 1.4f, 1.7f});
    console.SitDown(guest);
    crew.Run(1);
    auto run = [&](const char* command) {
        guest.Do([&] { Input::Current().Type(command); });
        crew.Run(0.3);
        guest.Tap(Key::Enter);
        crew.Run(0.3);
        return ScreenOf(console, host);
    };
    auto has = [](const std::string& text, const char* part) { return text.find(part) != std::string::npos; };

    std::string screen = run("status now");
    CHECK(has(screen, "FACS> STATUS NOW"));
    CHECK(has(screen, "Agitation: [............] 0%"));
    CHECK(has(run("help"), "SLEEP_AID"));
    TakePicture(crew, guest, "console");
    CHECK(has(run("<mark=#ffffff>"), "<noparse><</noparse>MARK=#FFFFFF>: no such command"));
    CHECK_FALSE(has(run("clear"), "STATUS"));
    CHECK(has(run("ledger"), "SPENT"));
    CHECK(has(run("audit"), "see no reason")); // nothing has been earned
    host.Do([&] { FinanceManager::Credit(guest.Player()->steamId, 123456789, "", "Reason_Deposit_Payout"); });
    CHECK(has(run("ledger"), "$1,234,587.89"));

    // A Russian keyboard has Latin letters beside its own.
    for (auto [key, letter] : {std::pair(Key::B, "и"), {Key::O, "щ"}, {Key::T, "е"}, {Key::S, "ы"}}) {
        guest.Hold(key);
        guest.Do([&] { Input::Current().Type(letter); });
        guest.Release(key);
        crew.Frame();
    }
    CHECK(has(run(""), "FACS> BOTS"));

    // Nobody else can type here.
    host.Do([&] { console.On<ConsoleApp>(host)->Send<&ConsoleApp::CmdSubmit>(std::string("CLEAR")); });
    crew.Run(0.3);
    CHECK(has(ScreenOf(console, host), "LEDGER"));

    CHECK(has(run("restore_power"), "lights are on"));
    CHECK(has(run("cut_power"), "Accepted"));
    run("sleep_aid"), run("crew");
    CHECK(has(run("confirm"), "nothing to confirm"));
    run("clear"), run("sleep_aid");
    CHECK(has(run("confirm"), "Accepted"));
    CHECK(has((run("sleep_aid"), run("confirm")), "already planned"));
    host.Do([] {
        DayClock& clock = *BreakManager::Clock();
        int later = int(clock.InGameMinutes()) + 31;
        clock.SetTime(later / 60, later % 60);
    });
    crew.Run(0.5);
    CHECK(has(ScreenOf(console, host), "CUT_POWER: done"));
    CHECK(has(ScreenOf(console, host), "SLEEP_AID: done"));
    CHECK(host.Do([] { return BreakManager::IsSleepPhase(); }));
}

TEST_CASE("a ball breaks bricks, bounces off the paddle, and is lost beside it") {
    BrickGame game;
    game.Reset();
    CHECK(game.BrickColumns() == 12);
    game.phase = BrickGame::Serve;
    game.Steer(0.05f, 0);
    game.Launch(true);
    for (int i = 0; i < 2000 && game.score == 0; ++i) game.Step(0.02f);
    CHECK(game.score == 10); // the lowest row
    CHECK(game.vy > 0);

    // Hitting a brick from the side turns the ball back, and the last brick makes room for the next wall.
    game.bricks = 1 << 3, game.ballX = 14.8f, game.ballY = 2.5f, game.vx = 20, game.vy = 0, game.lives = 1;
    game.Step(0.05f);
    CHECK(game.vx == -20);
    CHECK(game.score == 50);
    CHECK(game.wave == 2);
    CHECK(game.phase == BrickGame::Serve);
    CHECK(game.HasBrick(11, 5));

    // The paddle's edge sends it off at a slant; half a column further out it still does.
    auto drop = [&](float x) {
        game.phase = BrickGame::Playing, game.paddle = 20;
        game.ballX = x, game.ballY = 16.8f, game.vx = 0, game.vy = 10;
        game.Step(0.05f);
        return game.vy < 0;
    };
    CHECK(drop(24.5f));
    CHECK(Abs(game.vx) < 0.01f);
    CHECK(drop(29.4f));
    CHECK(game.vx > 15);
    CHECK_FALSE(drop(30));
    for (int i = 0; i < 50; ++i) game.Step(0.02f);
    CHECK(game.phase == BrickGame::Over);
}

TEST_CASE("everyone can watch the brick game, and the server keeps the best scores") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    Desk desk(crew, "archive-terminal");
    host.Stand({12.2f, 0, -20.2f}, {10.7f, 1.4f, -21.4f});
    desk.SitDown(guest);
    crew.Run(1);
    TakePicture(crew, guest, "bricks-title");
    for (int i = 0; i < 2; ++i) guest.Tap(Key::Space), crew.Run(0.5);
    TakePicture(crew, guest, "bricks");
    CHECK(ScreenOf(desk, host).find("[###][###]") != std::string::npos);

    auto submit = [&](PlayingMember& member, int score) {
        member.Do([&] { desk.On<BrickApp>(member)->Send<&BrickApp::CmdSubmitScore>(score); });
        crew.Run(0.3);
    };
    submit(host, 60000);  // isn't sitting there
    submit(guest, 31200); // no better than the last one
    submit(guest, 50000);
    guest.Do([&] {
        auto& app = *desk.On<BrickApp>(guest);
        app.Send<&BrickApp::CmdSnapshot>(uint8_t(9), 0.0f, 0.0f, 0.0f, uint64_t(0), 1, uint8_t(1),
                                         uint8_t(1));
        app.Send<&BrickApp::CmdSnapshot>(uint8_t(0), NAN, 0.0f, 0.0f, uint64_t(0), 1, uint8_t(1), uint8_t(1));
    });
    desk.StandUp(guest);
    desk.SitDown(host);
    crew.Run(1);
    std::string title = ScreenOf(desk, host);
    CHECK(title.find("01   KOJ   052030") != std::string::npos);
    CHECK(title.find("02   P2-   050000") != std::string::npos);
    CHECK(title.find("08   SUP   033890") != std::string::npos);
    CHECK(BrickApp::Initials("é-x 9z") == "X9Z");
    CHECK(BrickApp::Initials("") == "---");
}
