// Alone against a machine: whoever plays well beats it, whoever doesn't loses.
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiImage.h"
#include "game/arcade/cabinet/ArcadeCabinet.h"
#include "game/arcade/games/ArcadePongGame.h"
#include "game/arcade/games/ArcadeSkillCheckGame.h"
#include "game/facility/BadgeReader.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

using State = ArcadeGameBase::State;

// Whether somebody with such hands gets the winner's money. They are asked in each frame.
template <class Game>
static bool Wins(void (*hands)(PlayingMember& me, Game& game)) {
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
    for (double end = crew.Now() + 300; crew.Now() < end && game.GetState() == State::Playing; crew.Frame())
        hands(me, game);
    CHECK(game.GetState() == State::GameOver);
    crew.Run(0.5);
    return me.Player()->balanceCents > paid;
}

TEST_CASE("pong: who hits with the paddle's edge wins" * doctest::test_suite("alone")) {
    CHECK(Wins<ArcadePongGame>([](PlayingMember& me, ArcadePongGame& game) {
        constexpr float Edge = 28; // whose bounces are hard to follow
        float way = game.Ball().y + (game.Ball().y > 0 ? -Edge : Edge) - game.Paddle(true);
        me.Hold(Key::W, way > 10), me.Hold(Key::S, way < -10);
    }));
    CHECK_FALSE(Wins<ArcadePongGame>([](PlayingMember& me, ArcadePongGame&) { me.Hold(Key::S); }));
}

TEST_CASE("timing: who meets the arc's end wins" * doctest::test_suite("alone")) {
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
