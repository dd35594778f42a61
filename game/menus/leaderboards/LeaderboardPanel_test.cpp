/*
 * Operates the real menu through MenuVisitor and compares the texts on the panel with what was put
 * on the boards. World plays the other people: each uploads scores through a SharedPlatform of
 * their own, and these meet in one temporary folder. Read and Status turn the panel into plain
 * strings. The cases cover ranking, filters, caching, unusual names, gamepad movement, the way
 * from a finished game to the boards, a missing platform and a change of language.
 */
#include "game/menus/leaderboards/LeaderboardPanel.h"

#include "engine/services/SharedPlatform.h"
#include "game/daycycle/GameEndController.h"
#include "game/daycycle/SpeedrunTimer.h"
#include "game/economy/FinanceManager.h"
#include "game/menus/ending/GameEndUI.h"
#include "game/menus/testing/MenuVisitor.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/save/RunRecord.h"
#include "game/services/LeaderboardIds.h"
#include "game/words/LocalizationManager.h"

#include <doctest/doctest.h>

namespace {

// The other players in the world.
struct World {
    // Each platform is opened on this folder, which is how one player's scores reach the others.
    TemporaryFolder folder{"world"};
    Peer peer{{}};
    // Has to be declared after `peer`, since members are constructed in this order and it needs
    // the peer.
    Peer::Scope scope{peer};

    std::unique_ptr<SharedPlatform> Enter(const std::string& name) {
        auto platform = std::make_unique<SharedPlatform>(folder.path);
        platform->name = name;
        // Me and the players called Friend share a circle, so the Friends filter finds them and
        // leaves out Stranger.
        platform->circle = name.starts_with("Friend") || name == "Me" ? "friends" : "";
        platform->names = PlatformNames::Load();
        return platform;
    }
    // A short visit by another player: start, upload one score, leave. The platform is destroyed
    // on return, so it is pumped before that.
    void Reach(const std::string& name, const std::string& board, int score) {
        std::unique_ptr<SharedPlatform> platform = Enter(name);
        REQUIRE(platform->Start());
        platform->FindBoard(board, [&](const std::optional<uint64_t>& number) {
            platform->UploadScore(*number, score, true, {}, [](auto&) {});
        });
        platform->Pump();
    }
};

// What the list shows, or why it is empty, followed by the player's own row.
std::string Read() {
    std::string shown;
    auto& panel = GameObject::Find<LeaderboardPanel>()->gameObject;
    // The hidden row template isn't found here, and neither is the player's own row when there is
    // no platform.
    for (LeaderboardRow* row : panel.GetAllInChildren<LeaderboardRow>()) {
        if (row->gameObject.name == "You") shown += "/ ";
        // A space follows each text, so the expected strings end with one too.
        for (UiText* text : row->gameObject.GetAllInChildren<UiText>()) shown += *text->text + " ";
    }
    return shown;
}
std::string Status() {
    for (UiText* text : GameObject::Find<LeaderboardPanel>()->gameObject.GetAllInChildren<UiText>())
        if (text->gameObject.name == "Status") return text->text;
    return "";
}
}

TEST_CASE("the menu shows the best players in the world") {
    World world;
    // Times are in milliseconds: 3,725,250 is 1 hour, 2 minutes and 5.25 seconds, shown as
    // 1:02:05.250.
    world.Reach("Friend 1", "SPEEDRUN_1P", 3'725'250);
    world.Reach("Stranger", "SPEEDRUN_1P", 1'001);
    world.Reach("Me", "SPEEDRUN_1P", 7'200'000);
    world.Reach("Stranger", "SPEEDRUN_3P", 60'000);
    world.Reach("Friend 1", LeaderboardIds::Earnings, 30'000'000);
    world.Reach("Stranger", LeaderboardIds::Earnings, 1'234);
    // Names are chosen by strangers, so tags, line breaks, great widths, stacked accents,
    // right-to-left script, emoji, placeholders and a mere space must not upset the list.
    const char* names[] = {"<color=red>Boss</color>",
                           "</noparse><size=90>BIG",
                           "two\nlines\n\nof four",
                           "WWWWWWWWWWWWWWWWWWWWWWWWWWWWWWWW WWWWWWWWWWWWWWWWWWWWWWWWWWWWWWWW",
                           "Ḧ̵̢̛͓́ẹ̷̿ ̶̰͐c̸͖̈́ö̵́ͅm̶̗̈́e̷͇͠s̴̙͝",
                           "المَلِك",
                           "卵の王様",
                           "🥚🐔🥚",
                           "{0} %s \\n \"&amp;",
                           " "};
    // The scores fall from 5,000 to 600 without ties, so the ranks are certain. 45 players stay
    // below the panel's default limit of 50, so each gets a row.
    for (int i = 0; i < 45; ++i)
        world.Reach(i < 10 ? names[i] : fmt::format("Digger {}", i), LeaderboardIds::TerrainVolume,
                    5000 - 100 * i);

    MenuVisitor visitor(world.Enter("Me"));
    visitor.Break("Leaderboards");
    visitor.Run(0.5);
    CHECK(Read() == "#1 Stranger 0:01.001 #2 Friend 1 1:02:05.250 #3 Me 2:00:00.000 / #3 Me 2:00:00.000 ");
    visitor.TakePicture("leaderboards");
    visitor.Click("Leaderboard_Crew_3");
    // The player has no run with a crew of three, so the own row shows a dash and no rank.
    CHECK(Read() == "#1 Stranger 1:00.000 / — Me no rank yet ");
    visitor.Click("Leaderboard_Filter_Friends");
    CHECK(Status() == "None of your friends are on this board yet.");
    visitor.TakePicture("leaderboards-empty");
    visitor.Click("Leaderboard_Filter_AroundMe");
    CHECK(Status() == "You are not on this board yet, so there is nobody around you.");
    visitor.Click("Leaderboard_Crew_1");
    visitor.Click("Leaderboard_Filter_Friends");
    // Ranks are still those of the whole world: Friend 1 leads this list but stays number 2.
    CHECK(Read() == "#2 Friend 1 1:02:05.250 #3 Me 2:00:00.000 / #3 Me 2:00:00.000 ");
    visitor.Click("Leaderboard_Tab_Earnings");
    // The Friends filter is still on, so Stranger is absent. The 30,000,000 dollars are cut to
    // what fits into 32 bits of cents.
    CHECK(Read() == "#1 Friend 1 $21,474,836 / — Me no rank yet "); // the most money that can be shown
    // Also reads the earnings of everyone into the cache, which the check for Newcomer below
    // depends on.
    visitor.Click("Leaderboard_Filter_Global");
    visitor.Click("Leaderboard_Tab_Terrain");
    visitor.TakePicture("leaderboards-names");
    CHECK(Read().starts_with("#1 <color=red>Boss</color> 5,000 m³ #2 </noparse><size=90>BIG 4,900 m³ "
                             "#3 two lines  of four 4,800 m³ "));

    // What was just read is shown at once, and read again after a minute.
    world.Reach("Newcomer", LeaderboardIds::Earnings, 40'000'000);
    visitor.Click("Leaderboard_Tab_Earnings");
    CHECK(Read().starts_with("#1 Friend 1 "));
    // One second longer than the panel keeps a result by default.
    visitor.Run(61);
    // The tab is already selected, but a click refreshes the list even so.
    visitor.Click("Leaderboard_Tab_Earnings");
    CHECK(Read().starts_with("#1 Newcomer "));

    // A gamepad continues from where the mouse was, down the whole list, which scrolls along.
    visitor.Click("Leaderboard_Tab_Terrain");
    visitor.Press("dpad/down");
    // The first press only brings the selection back to the tab last clicked; the second one moves
    // on.
    CHECK(visitor.Selected() == "Leaderboard_Tab_Terrain");
    visitor.Press("dpad/down");
    CHECK(visitor.Selected() == "Leaderboard_Filter_AroundMe");
    int rows = 0;
    // Counts one row for each press and ends at the first selection that isn't a row, which has to
    // be the Back button.
    for (visitor.Press("dpad/down"); visitor.Selected() == "Row"; visitor.Press("dpad/down"))
        if (++rows == 45) visitor.TakePicture("leaderboards-end");
    CHECK(rows == 45);
    CHECK(visitor.Selected() == "Back");
    visitor.Press("buttonEast");
    CHECK(visitor.Selected() == "Host");
    visitor.TakePicture("main-with-leaderboards");
}

TEST_CASE("results from a game are on the boards afterwards") {
    World world;
    MenuVisitor visitor(world.Enter("Me"));
    visitor.Break("Host");
    visitor.Click("Offline");
    visitor.Break("Play");
    // Waits up to 30 seconds for the player to appear, and the next line fails the test if that
    // wasn't enough.
    for (int i = 0; i < 60 && !Player::Local(); ++i) visitor.Run(0.5);
    REQUIRE(Player::Local());
    RunRecord::ServerBeginNew(0);
    RunRecord::ServerSetElapsed(3600); // a shorter run wouldn't be honest
    visitor.Run(5);
    uint64_t self = Player::Local()->playerController->steamId;
    CHECK(self == PlayersPlatform::Current().User());
    // These are cents, which the board shows as $1,234 at the end.
    FinanceManager::Credit(self, 123'456, "Me", "Reason_Dream_Bonus");
    int run = 0;
    // Has to listen before the game ends, or the upload would be missed.
    SteamLeaderboards::Uploaded().AddStatic(&run, [&](const std::string& board, int ms, bool, int) {
        if (board == "SPEEDRUN_1P") run = ms;
    });
    GameEndController::Instance()->ServerEndGame(GameEnding::Escaped);
    visitor.Run(2);
    // The upload is rounded to whole milliseconds, so it may differ from the timer by half of one.
    CHECK(std::abs(run - SpeedrunTimer::Instance()->Elapsed() * 1000) <= 0.5);
    CHECK(PlayersPlatform::Current().Achievement("FREE_RANGE") == true);
    auto* end = GameObject::Find<GameEndUI>();
    end->Play(GameEnding::Escaped);
    visitor.Run(0.1);
    CHECK(end->speedrunText->text->ends_with("\nYour best run: number 1 in the world"));
    GameManager::Instance()->BackToMenu();
    visitor.Run(5);

    visitor.Break("Leaderboards");
    visitor.Run(0.5);
    // Adds the same half millisecond as the panel, so that both texts are cut alike.
    CHECK(Read() == fmt::format("#1 Me {0} / #1 Me {0} ", SpeedrunTimer::Format((run + 0.5) / 1000)));
    visitor.Click("Leaderboard_Tab_Earnings");
    CHECK(Read() == "#1 Me $1,234 / #1 Me $1,234 ");
}

TEST_CASE("without a platform, the leaderboards say so") {
    MenuVisitor visitor;
    visitor.Break("Leaderboards");
    visitor.Run(0.5);
    CHECK(Status() == "The world's best are kept by Steam, which is not running.");
    // Even the player's own row is hidden, since there is no user to name.
    CHECK(Read() == "");
    visitor.TakePicture("leaderboards-absent");
}

TEST_CASE("the leaderboards' tabs follow the language, even if it changes while they are closed") {
    MenuVisitor visitor;
    visitor.Press("dpad/down");
    // In the second round the buttons already exist, so their German labels can only come from the
    // refresh on opening.
    for (auto [language, tab] : {std::pair("ENGLISH", "Fastest runs"), {"GERMAN", "Schnellste"}}) {
        LocalizationManager::Instance()->SetLanguage(language);
        for (int i = 0; i < 2; ++i) visitor.Press("dpad/down");
        REQUIRE(visitor.Selected() == "Leaderboards");
        for (int hit = 0; hit < 3; ++hit) visitor.Press("buttonSouth");
        CHECK(*GameObject::FindByName("Leaderboard_Tab_Speedrun")->GetInChildren<UiText>()->text == tab);
        // Closes the panel, so that the next language is set while it can't hear of the change.
        visitor.Press("buttonEast");
    }
}
