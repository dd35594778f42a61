// Games on the cabinets, played with keys over an 80 ms line. EGGSHIFT_PICTURES=FOLDER keeps the pictures there.
#include "engine/net/NetworkClient.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/BoxCollider.h"
#include "engine/render/Camera.h"
#include "engine/render/Screen.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/arcade/cabinet/ArcadeCabinet.h"
#include "game/arcade/games/ArcadeAimTrainerGame.h"
#include "game/arcade/games/ArcadeAsteroidsGame.h"
#include "game/arcade/games/ArcadeButtonMashGame.h"
#include "game/arcade/games/ArcadePongGame.h"
#include "game/arcade/games/ArcadeSkillCheckGame.h"
#include "game/arcade/games/ArcadeSnakeGame.h"
#include "game/arcade/prizes/PrizeMachine.h"
#include "game/facility/BadgeReader.h"
#include "game/player/Interactable.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/testing/TakePicture.h"
#include "game/session/SessionMessages.h"
#include "game/words/LocalizationManager.h"

#include <doctest/doctest.h>

#include <set>

using State = ArcadeGameBase::State;

namespace {
// The host stands on the left, the guest on the right, each with their own badge in the reader.
template <class Game>
struct Duel {
    double loss; // of the guest's line
    PlayerCrew crew;
    PlayingMember &host = crew.Host(), &guest = Joined();
    Game &game = Of(host), &seen = Of(guest);

    static Game& Of(PlayingMember& member) {
        return *member.Do([] { return GameObject::Find<Game>(); });
    }
    static ArcadeJoystickStation& Stand(Game& game, bool isLeft) {
        auto* cabinet = game.gameObject.template Get<ArcadeCabinet>();
        return *(isLeft ? cabinet->leftStation : cabinet->rightStation);
    }

    PlayingMember& Joined() {
        PlayingMember& member = crew.Join({.delay = 0.04, .loss = loss});
        crew.RunUntil([&] { return member.InWorld(); }, 30);
        return member;
    }

    explicit Duel(double loss = 0) : loss(loss) {
        crew.Run(0.3);
        host.Do([&] {
            for (int i : {0, 1}) Stand(game, i == 0).Reader()->ServerInsertBadge(*host.Body(i), 0);
        });
        crew.Run(1);
    }
    void Enter(PlayingMember& member) {
        bool isLeft = &member == &host;
        crew.SitDown(member, Stand(isLeft ? game : seen, isLeft));
    }
    void Press(PlayingMember& member) {
        member.Tap(Key::Space); // on a slow machine, most presses are over within a frame
        crew.Run(0.4);
    }
    void Begin() { // until both are playing
        Enter(host), Enter(guest);
        Press(host), Press(guest);
        REQUIRE(game.GetState() == State::Countdown);
        crew.Run(3.2);
        REQUIRE(seen.GetState() == State::Playing);
    }
    // The screen's height as a share of the member's view; 0 if any of it is out of view.
    float ScreenHeight(PlayingMember& member) {
        return member.Do([&] {
            Vector3 corners[4];
            Game& game = Of(member);
            game.transform.FindChild("Screen/Picture")
                ->gameObject.template Get<RectTransform>()
                ->WorldCorners(corners);
            float low = 1, high = 0;
            for (Vector3 corner : corners) {
                Vector3 place = Camera::Viewer()->WorldToViewport(corner);
                if (Max(Abs(place.x - 0.5f), Abs(place.y - 0.5f)) > 0.5f) return 0.0f;
                low = Min(low, place.y), high = Max(high, place.y);
            }
            return high - low;
        });
    }
    int Balance(PlayingMember& member) { return member.Player()->balanceCents; }
    void TakePicture(const std::string& name) { ::TakePicture(crew, guest, name); }
};
}

TEST_CASE("of two who step up to a stand at once, the first one can play") {
    Duel<ArcadePongGame> duel;
    duel.crew.SitDownTogether(duel.guest, duel.host, duel.Stand(duel.game, false));
    duel.crew.Run(0.5);
    CHECK_FALSE(duel.host.Body()->CurrentStation());
    duel.Press(duel.guest), duel.Press(duel.guest); // alone
    duel.crew.Run(3.2);
    REQUIRE(duel.seen.GetState() == State::Playing);
    duel.guest.Hold(Key::W);
    duel.crew.Run(0.5);
    CHECK(duel.game.Paddle(false) > 20);
}

TEST_CASE("pong: on a slow line, and with a slow host, guests see the ball fly evenly, and return it") {
    Duel<ArcadePongGame> duel;
    duel.Begin();
    duel.guest.transport.Line().delay = 0.12;
    duel.host.slowness = 3;
    duel.crew.Run(1); // until the new delay is known
    auto seen = [&](const char* piece) {
        return duel.guest.Do([&] {
            const Transform& court = *duel.seen.transform.FindChild("Screen/Picture/Field/Court");
            return court.FindChild(piece)->gameObject.Get<RectTransform>()->AnchoredPosition();
        });
    };
    auto follow = [](PlayingMember& member, float off) {
        member.Hold(Key::W, off > 10), member.Hold(Key::S, off < -10);
    };
    int returns = 0, jerks = 0;
    Vector2 place = seen("Ball"), last;
    for (double end = duel.crew.Now() + 15; duel.crew.Now() < end;) {
        follow(duel.host, duel.game.Ball().y - duel.game.Paddle(true));
        follow(duel.guest, place.y - seen("RightPaddle").y);
        duel.crew.Frame();
        Vector2 before = std::exchange(place, seen("Ball")), step = place - before;
        bool turns = step.x * last.x <= 0 || step.y * last.y <= 0;
        returns += place.x > 240 && step.x < 0 && last.x > 0;
        jerks += !turns && (step - last).Length() > 1.5f;
        last = step;
    }
    CHECK(returns > 1);
    CHECK(jerks < 100);
    CHECK(duel.game.Score(true) == 0);
}

TEST_CASE("egg toss: the quicker one wins, even as a guest on a slow line") {
    Duel<ArcadeAimTrainerGame> duel;
    duel.Begin();
    duel.guest.transport.Line().delay = 0.08;
    double ready[2] = {}; // when they have seen that there are targets
    while (duel.game.GetState() == State::Playing) {
        for (bool isGuest : {false, true}) {
            PlayingMember& player = isGuest ? duel.guest : duel.host;
            auto pieces = [&](const std::string& name) {
                std::vector<Vector2> places;
                for (auto* each : duel.Of(player).gameObject.GetAllInChildren<RectTransform>())
                    if (each->gameObject.name == name) places.push_back(each->AnchoredPosition());
                return places;
            };
            Vector2 way{1e6f, 0};
            player.Do([&] {
                Vector2 own = pieces(isGuest ? "Right" : "Left").at(0);
                for (Vector2 target : pieces("AimTarget"))
                    if ((target - own).Length() < way.Length()) way = target - own;
            });
            if (way.x == 1e6f) ready[isGuest] = duel.crew.Now() + (isGuest ? 0.2 : 0.26);
            if (duel.crew.Now() < ready[isGuest]) way = {};
            player.Hold(Key::D, way.x > 8), player.Hold(Key::A, way.x < -8);
            player.Hold(Key::W, way.y > 8), player.Hold(Key::S, way.y < -8);
            player.Hold(Key::Space, way != Vector2() && way.Length() < 20);
        }
        duel.crew.Frame();
    }
    CHECK(duel.game.Score(false) > duel.game.Score(true));
}

TEST_CASE("pong: the host hears everything from a guest with 480 frames a second") {
    Duel<ArcadePongGame> duel;
    duel.Begin();
    duel.crew.frameSeconds = 1.0 / 480;
    duel.crew.Run(6);
    CHECK_FALSE(duel.host.Logged("more than a player can"));
}

TEST_CASE("pong: two play for money, and the winner is in the saved world's table") {
    Duel<ArcadePongGame> duel;
    CHECK(duel.host.Do([&] { return duel.game.Message(); }) == "");
    duel.TakePicture("arcade-idle");
    duel.Begin();
    CHECK(duel.Balance(duel.host) == 1900);
    CHECK(duel.Balance(duel.guest) == 1900);
    for (PlayingMember* member : {&duel.host, &duel.guest}) CHECK(duel.ScreenHeight(*member) > 0.65f);
    duel.guest.Do([] { Screen::SetSize(1280, 1024); });
    duel.crew.Run(0.1);
    CHECK(duel.ScreenHeight(duel.guest) > 0.4f); // it fits on narrow displays, too
    duel.guest.Do([] { Screen::SetSize(1280, 720); });

    // The host lets everything through; the guest follows the ball on their own screen.
    auto& paddle = duel.guest;
    duel.host.Hold(Key::S);
    bool pictured = false;
    duel.crew.RunUntil(
        [&] {
            float ball = duel.seen.Ball().y, own = duel.seen.Paddle(false);
            paddle.Hold(Key::W, ball > own + 10), paddle.Hold(Key::S, ball < own - 10);
            if (!pictured && duel.seen.Score(false) == 2) duel.TakePicture("arcade-pong"), pictured = true;
            return duel.game.GetState() == State::GameOver;
        },
        120);
    CHECK(duel.game.Score(false) == 5);
    duel.crew.Run(0.2);
    CHECK(duel.Balance(duel.host) == 1900);
    CHECK(duel.Balance(duel.guest) == 2050);
    CHECK(duel.guest.Do([&] { return duel.seen.Message(); }) == "Blue wins");

    duel.crew.Run(3.3);
    CHECK(duel.seen.GetState() == State::Idle);
    REQUIRE(duel.seen.HighScores().Size() == 1);
    CHECK(duel.seen.HighScores()[0].value == 1);
    duel.guest.Do([&] { LocalizationManager::Instance()->SetLanguage("GERMAN"); });
    duel.crew.Run(0.1);
    CHECK(duel.seen.gameObject.Get<ArcadeCabinet>()->highScoreText->text->find("Mitarbeiter 2") !=
          std::string::npos);
    duel.TakePicture("arcade-table");
    duel.host.Do([&] {
        ArcadeSaveData saved = ArcadeGameBase::GetAllSaveData();
        ArcadeGameBase::LoadAllSaveData(nullptr);
        CHECK(duel.game.HighScores().Empty());
        ArcadeGameBase::LoadAllSaveData(&saved);
        CHECK(duel.game.HighScores().Size() == 1);

        // A row stays on one line, whatever the player's name.
        saved.entries[0].name = "<<mark=#fff>";
        ArcadeGameBase::LoadAllSaveData(&saved);
        TextLayout& table = duel.game.gameObject.Get<ArcadeCabinet>()->highScoreText->Letters();
        REQUIRE(table.lines.size() == 3);
        CHECK(table.lines[1].baseline == table.lines[2].baseline);
        CHECK(table.lines[1].characterCount == 3 + 12);
    });
}

TEST_CASE("asteroids: whoever pressed flies, the other watches, and pulling the badge ends it") {
    Duel<ArcadeAsteroidsGame> duel;
    duel.Enter(duel.host), duel.Enter(duel.guest);
    duel.Press(duel.guest);
    duel.crew.Run(3.2);
    REQUIRE(duel.game.GetState() == State::Playing);
    CHECK(duel.Balance(duel.host) == 2000);
    CHECK(duel.Balance(duel.guest) == 1900);

    duel.guest.Hold(Key::D);
    duel.host.Hold(Key::W); // that moves nothing
    for (int i = 0; i < 200 && duel.game.Score() < 100 && duel.game.GetState() == State::Playing; ++i) {
        duel.Press(duel.guest);
        CHECK(std::abs(int(duel.game.AsteroidCount()) - int(duel.seen.AsteroidCount())) <= 3);
        if (i == 8) duel.TakePicture("arcade-asteroids");
    }
    CHECK(duel.game.Score() > 0);
    duel.guest.Release(Key::D);
    int lives = duel.game.Lives();
    CHECK(lives > 0);
    duel.crew.Run(0.5);
    duel.host.Do([&] { Duel<ArcadeAsteroidsGame>::Stand(duel.game, false).Reader()->ServerEvictBadge(); });
    duel.crew.Run(0.5);
    CHECK(duel.seen.GetState() == State::Idle);
    CHECK(duel.seen.AsteroidCount() == 0);
}

TEST_CASE("asteroids: a cabinet whose player walked away mid-game is free again in the end") {
    Duel<ArcadeAsteroidsGame> duel;
    std::string heard;
    duel.guest.Do([&] {
        NetworkClient::OnMessage<LeaderboardScoreMessage>([&](const LeaderboardScoreMessage& message) {
            heard += fmt::format("{} {}", message.board, message.score);
        });
    });
    duel.Enter(duel.guest);
    duel.Press(duel.guest);
    duel.crew.Run(3.2);
    duel.guest.Hold(Key::D);
    while (duel.game.Score() == 0 && duel.game.GetState() == State::Playing) duel.Press(duel.guest);
    duel.guest.Release(Key::D);
    duel.guest.Do([&] { duel.Stand(duel.seen, false).RequestExit(*duel.guest.Body()); });
    duel.crew.Run(0.5);
    duel.crew.frameSeconds = 0.1;
    int score = 0; // it ends with the ship, or when nobody comes back
    duel.crew.RunUntil(
        [&] {
            score = std::max(score, duel.game.Score());
            return duel.game.GetState() != State::Playing;
        },
        600);

    // The player keeps the score, and the world's leaderboard gets it too.
    CHECK(score > 0);
    duel.crew.Run(0.3);
    CHECK(heard == fmt::format("REDOZEVUZUR_HIGH_SCORE {}", score));
}

TEST_CASE("snake: a turn arrives in time over a slow line, and the score is kept") {
    Duel<ArcadeSnakeGame> duel;
    duel.Enter(duel.guest);
    duel.Press(duel.guest);
    duel.crew.Run(3.2);
    REQUIRE(duel.seen.GetState() == State::Playing);
    auto tap = [&](Key key) { duel.guest.Tap(key), duel.crew.Run(0.3); };
    for (int i = 0; i < 60 && duel.seen.GetState() == State::Playing; ++i) {
        if (duel.seen.Cells().empty()) break;
        tap(i % 4 == 0 ? Key::W : i % 4 == 1 ? Key::A : i % 4 == 2 ? Key::S : Key::D); // round and round
        if (i == 10) duel.TakePicture("arcade-snake");
    }
    CHECK(duel.game.GetState() == State::Playing);                                   // no corner was missed
    duel.crew.RunUntil([&] { return duel.game.GetState() == State::GameOver; }, 10); // the wall
    duel.crew.Run(0.2);
    CHECK(duel.guest.Do([&] { return duel.seen.Message(); }).starts_with("Game over: "));
}

TEST_CASE("hammering: each press counts, even over a bad line") {
    Duel<ArcadeButtonMashGame> duel(0.05);
    duel.Begin();
    constexpr int Presses = 20;
    auto hammer = [&](int presses) {
        for (int i = 0; i < presses; ++i) {
            duel.guest.Hold(Key::Space), duel.crew.Run(0.06);
            duel.guest.Release(Key::Space), duel.crew.Run(0.06);
        }
    };
    hammer(Presses);
    duel.crew.Run(0.5);
    CHECK(duel.game.Bar() == doctest::Approx(0.5 - Presses * 0.02));

    hammer(60); // on and on, long after the win: that doesn't pay for another game
    CHECK(duel.game.GetState() == State::GameOver);
    duel.crew.Run(1.2);
    CHECK(duel.game.GetState() == State::Idle);
}

TEST_CASE("timing: when a badge is taken out, everyone sees the machine's dial") {
    Duel<ArcadeSkillCheckGame> duel;
    duel.Begin();
    auto arc = [](PlayingMember& member, ArcadeSkillCheckGame& game) {
        return member.Do(
            [&] { return game.transform.FindChild("Screen/Picture/Field/Right/Target")->LocalRotation(); });
    };
    Quaternion first = arc(duel.host, duel.game);
    for (int i = 0; i < 40 && arc(duel.host, duel.game) == first; ++i)
        duel.Press(duel.guest); // until a press hits
    duel.host.Do([&] { duel.Stand(duel.game, false).Reader()->ServerEvictBadge(); });
    duel.crew.Run(1);
    for (int i = 0; i < 4; ++i) {
        duel.crew.Run(0.9);
        duel.crew.RunUntil( // a hit may just be on its way
            [&] { return Angle(arc(duel.host, duel.game), arc(duel.guest, duel.seen)) < 1; }, 0.1);
    }
}

TEST_CASE("while nobody plays, the machines play against themselves" * doctest::test_suite("cabinets")) {
    PlayerCrew crew(1);
    std::vector<ArcadeGameBase*> games = crew.Host().Do([] { return GameObject::FindAll<ArcadeGameBase>(); });
    CHECK(games.size() == 6);
    std::set<ArcadeGameBase*> ended;
    crew.Run(8);
    for (ArcadeGameBase* game : games) CHECK(game->GetState() == State::Idle); // there is nobody to see it
    crew.Host().Stand({24.5f, 0, -8}, {24.5f, 1.4f, -14});
    crew.Run(1);
    for (ArcadeGameBase* game : games) CHECK(game->GetState() == State::Playing);
    for (int i = 0; ArcadeGameBase * game : games) {
        Vector3 place = game->transform.Position();
        TakePicture(crew, crew.Host(), fmt::format("arcade-game{}", i++), place + Vector3(0, 1.6f, 2),
                    place + Vector3(0, 1.4f, 0));
    }
    auto haveEnded = [&] {
        for (ArcadeGameBase* game : games)
            if (game->GetState() == State::GameOver) ended.insert(game);
        return ended.size() == 4; // pong and mashing can go on forever
    };
    crew.RunUntil(haveEnded, 400);
    for (ArcadeGameBase* game : games) CHECK(game->HighScores().Empty()); // and nobody gets into a table
}

TEST_CASE("whoever stands before a machine can reach each of its parts" * doctest::test_suite("cabinets")) {
    PlayerCrew crew(1);
    PlayingMember& player = crew.Host();
    crew.Run(0.5);
    struct Part {
        BoxCollider* box;
        Vector3 from; // under the machine
        GameObject* machine;
        BadgeReader* reader; // which needs a badge first
    };
    std::vector<Part> parts;
    player.Do([&] {
        for (PrizeMachine* machine : GameObject::FindAll<PrizeMachine>()) {
            auto* reader = machine->gameObject.GetInChildren<BadgeReader>();
            parts.push_back(
                {reader->gameObject.Get<BoxCollider>(), {0, 0, 1.3f}, &machine->gameObject, nullptr});
            for (const char* name : {"Lever", "Bet1", "Bet2", "Bet3"})
                parts.push_back({machine->transform.FindChild(name)->gameObject.Get<BoxCollider>(),
                                 {0, 0, 1.3f},
                                 &machine->gameObject,
                                 reader});
        }
        for (ArcadeCabinet* cabinet : GameObject::FindAll<ArcadeCabinet>())
            for (const auto& stand : {cabinet->leftStation, cabinet->rightStation}) {
                Vector3 from{stand->transform.LocalPosition().x, 0, 1.3f};
                parts.push_back(
                    {stand->Reader()->gameObject.Get<BoxCollider>(), from, &cabinet->gameObject, nullptr});
                for (BoxCollider* box : stand->gameObject.GetAll<BoxCollider>()) // its stick, and the screen
                    parts.push_back({box, from, &cabinet->gameObject, stand->Reader()});
            }
    });
    CHECK(parts.size() == 2 * 5 + 6 * 6);
    for (const Part& part : parts) {
        if (part.reader && !part.reader->HasBadge())
            player.Do([&] { part.reader->ServerInsertBadge(*player.Body(), 0); });
        Vector3 place = player.Do([&] { return part.box->GetBounds().Center(); });
        player.Stand(player.Do([&] { return part.machine->transform.ToWorldPoint(part.from); }), place);
        crew.Run(0.8);
        player.LookAt(place);
        crew.Run(0.2);
        bool isFound = player.Do([&] {
            auto target = player.Body()->GetItemHolder()->Aim().Target();
            return (target.interactable && &target.interactable->gameObject == &part.box->gameObject) ||
                   (target.station && &target.station->gameObject == &part.box->gameObject);
        });
        INFO(part.machine->name, "/", part.box->gameObject.name);
        CHECK(isFound);
        bool isLast = &part == &parts.back() || (&part + 1)->reader != part.reader;
        if (part.reader && isLast) player.Do([&] { part.reader->ServerEvictBadge(); });
    }
}

TEST_CASE("a game that everyone has left ends by itself") {
    Duel<ArcadeButtonMashGame> duel;
    duel.Begin();
    duel.host.Tap(Key::Escape), duel.guest.Tap(Key::Escape);
    duel.crew.Run(50);
    CHECK(duel.seen.GetState() == State::Playing);
    duel.crew.RunUntil([&] { return duel.seen.GetState() == State::Idle; }, 15);
    CHECK(duel.Balance(duel.host) == 1900); // nobody has won
}
