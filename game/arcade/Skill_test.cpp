// Alone at a cabinet: whoever plays well beats its machine, or has a score to show; whoever doesn't gets nothing.
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/arcade/cabinet/ArcadeCabinet.h"
#include "game/arcade/games/ArcadeAimTrainerGame.h"
#include "game/arcade/games/ArcadeAsteroidsGame.h"
#include "game/arcade/games/ArcadePongGame.h"
#include "game/arcade/games/ArcadeSkillCheckGame.h"
#include "game/arcade/games/ArcadeSnakeGame.h"
#include "game/facility/BadgeReader.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

using State = ArcadeGameBase::State;

struct Gain {
    int cents = 0, record = 0; // in the cabinet's table: games won, or the score
};

// What a player with these hands gets. They are called in each frame.
template <class Game>
static Gain Play(void (*hands)(PlayingMember& me, Game& game)) {
    PlayerCrew crew(1);
    PlayingMember& me = crew.Host();
    crew.Run(1);
    Game& game = *me.Do([] { return GameObject::Find<Game>(); });
    auto& stand = *me.Do([&] { return game.gameObject.template Get<ArcadeCabinet>()->leftStation.Get(); });
    me.Do([&] { stand.Reader()->ServerInsertBadge(*me.Body(), 0); });
    crew.Run(1);
    me.Do([&] { stand.RequestEnter(*me.Body()); });
    crew.Run(1);
    for (int i = 0; i < 2; ++i) {
        me.Hold(Key::Space), crew.Run(0.1);
        me.Release(Key::Space), crew.Run(0.3);
    }
    crew.RunUntil([&] { return game.GetState() == State::Playing; }, 10);
    int paid = me.Player()->balanceCents;
    for (double end = crew.Now() + 600; crew.Now() < end && game.GetState() == State::Playing; crew.Frame())
        hands(me, game);
    CHECK(game.GetState() == State::GameOver);
    for (int i = 0; i < 10; ++i) {
        crew.Run(0.05);
        CHECK(Seen(game, "Ship").empty()); // the last one is lost, if the game had any
    }
    return {me.Player()->balanceCents - paid, game.HighScores().Empty() ? 0 : game.HighScores()[0].value};
}
template <class Game>
static bool Wins(void (*hands)(PlayingMember& me, Game& game)) {
    return Play<Game>(hands).cents > 0;
}

// Where they are on the screen, as a player would see them.
template <class Game>
static std::vector<RectTransform*> Seen(Game& game, const std::string& name) {
    std::vector<RectTransform*> all = game.gameObject.template GetAllInChildren<RectTransform>();
    std::erase_if(all, [&](RectTransform* each) { return !each->gameObject.name.starts_with(name); });
    return all;
}
// From there to the nearest of them; zero if there are none.
static Vector2 WayTo(const std::vector<RectTransform*>& things, Vector2 from) {
    Vector2 way;
    for (RectTransform* thing : things)
        if (Vector2 each = thing->AnchoredPosition() - from; way == Vector2() || each.Length() < way.Length())
            way = each;
    return way;
}

TEST_CASE("pong: hitting with the paddle's edge wins" * doctest::test_suite("alone")) {
    CHECK(Wins<ArcadePongGame>([](PlayingMember& me, ArcadePongGame& game) {
        constexpr float Edge = 28; // this far from the paddle's middle, bounces are hard to follow
        float way = game.Ball().y + (game.Ball().y > 0 ? -Edge : Edge) - game.Paddle(true);
        me.Hold(Key::W, way > 10), me.Hold(Key::S, way < -10);
    }));
    CHECK_FALSE(Wins<ArcadePongGame>([](PlayingMember& me, ArcadePongGame&) { me.Hold(Key::S); }));
}

TEST_CASE("timing: hitting the arc's end wins" * doctest::test_suite("alone")) {
    CHECK(Wins<ArcadeSkillCheckGame>([](PlayingMember& me, ArcadeSkillCheckGame& game) {
        bool isIn = me.Do([&] {
            const Transform& dial = *game.transform.FindChild("Screen/Picture/Field/Left");
            auto angle = [&](const char* part) {
                return dial.FindChild(part)->LocalRotation().EulerAngles().z;
            };
            float end = dial.FindChild("Double")->gameObject.Get<UiImage>()->fillAmount * 360;
            return Abs(DeltaAngle(angle("Double") + end / 2, angle("Slider"))) < end / 2;
        });
        me.Hold(Key::Space, isIn);
    }));
    CHECK_FALSE(Wins<ArcadeSkillCheckGame>([](PlayingMember&, ArcadeSkillCheckGame&) {}));
}

TEST_CASE("egg toss: following the targets and shooting wins" * doctest::test_suite("alone")) {
    CHECK(Wins<ArcadeAimTrainerGame>([](PlayingMember& me, ArcadeAimTrainerGame& game) {
        Vector2 way =
            me.Do([&] { return WayTo(Seen(game, "AimTarget"), Seen(game, "Left")[0]->AnchoredPosition()); });
        me.Hold(Key::D, way.x > 8), me.Hold(Key::A, way.x < -8);
        me.Hold(Key::W, way.y > 8), me.Hold(Key::S, way.y < -8);
        static bool isDown = false; // a finger that goes up and down
        me.Hold(Key::Space, isDown = !isDown && way != Vector2() && way.Length() < 18);
    }));
    CHECK_FALSE(Wins<ArcadeAimTrainerGame>([](PlayingMember&, ArcadeAimTrainerGame&) {}));
}

TEST_CASE("the snake: steering it to its food earns a score" * doctest::test_suite("alone")) {
    constexpr int Enough = 10;
    CHECK(Play<ArcadeSnakeGame>([](PlayingMember& me, ArcadeSnakeGame& game) {
              const std::vector<int>& cells = game.Cells();
              if (cells.size() > 3 + Enough) return; // straight on, to the end
              constexpr int Width = 20, Height = 15;
              constexpr std::pair<Key, Vector2> Ways[] = {
                  {Key::W, {0, 1}}, {Key::D, {1, 0}}, {Key::S, {0, -1}}, {Key::A, {-1, 0}}};
              auto place = [](int cell) { return Vector2(float(cell % Width), float(cell / Width)); };
              Vector2 food = place(game.Food());
              Key best = Key::W;
              float nearest = 1e9f;
              for (auto [key, way] : Ways) {
                  Vector2 next = place(cells[0]) + way;
                  bool isFree = next.x >= 0 && next.x < Width && next.y >= 0 && next.y < Height &&
                                std::ranges::none_of(cells, [&](int cell) { return place(cell) == next; });
                  float distance = Abs(next.x - food.x) + Abs(next.y - food.y);
                  if (isFree && distance < nearest) nearest = distance, best = key;
              }
              for (auto [key, way] : Ways) me.Hold(key, key == best);
          }).record >= Enough);
    CHECK(Play<ArcadeSnakeGame>([](PlayingMember&, ArcadeSnakeGame&) {}).record <=
          1); // there may be one ahead
}

TEST_CASE("asteroids: aiming earns a score" * doctest::test_suite("alone")) {
    constexpr int Enough = 500;
    CHECK(Play<ArcadeAsteroidsGame>([](PlayingMember& me, ArcadeAsteroidsGame& game) {
              bool isDone = game.Score() >= Enough;
              float rest = me.Do([&] {
                  std::vector<RectTransform*> ships = Seen(game, "Ship");
                  if (ships.empty()) return 0.0f; // the last one has just been lost
                  Vector2 way = WayTo(Seen(game, "Rock"), ships[0]->AnchoredPosition());
                  float angle = Atan2(way.y, way.x) * RadToDeg - 90;
                  return DeltaAngle(ships[0]->transform.LocalRotation().EulerAngles().z, angle);
              });
              me.Hold(Key::A, !isDone && rest > 5), me.Hold(Key::D, !isDone && rest < -5);
              static bool isDown = false;
              me.Hold(Key::Space, isDown = !isDown && !isDone && Abs(rest) < 12);
              me.Hold(Key::W, isDone); // into the next rock
          }).record >= Enough);
    CHECK(Play<ArcadeAsteroidsGame>([](PlayingMember& me, ArcadeAsteroidsGame&) {
              me.Hold(Key::W);
          }).record == 0);
}
