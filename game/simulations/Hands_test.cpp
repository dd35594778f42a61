// Players touch what they use, as everybody sees.
#include "engine/animation/Animator.h"
#include "engine/objects/GameObject.h"
#include "game/facility/BadgeReaderInteractable.h"
#include "game/facility/PushButtonInteractable.h"
#include "game/player/Player.h"
#include "game/player/body/PlayerCharacterModel.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/puzzles/KeypadKey.h"

#include <doctest/doctest.h>

namespace {
// How far the host's fingertips are from the place, in a member's world
float Miss(PlayingMember& member, Vector3 place) {
    return member.Do([&] {
        const Transform* wrist = member.Body(0)->GetCharacter()->GetModel()->gameObject.Get<Animator>()->Bone(
            HumanBone::RightHand);
        return Distance(wrist->FindChild("RightFingers/RightFingertips")->ToWorldPoint({0, -0.03f, 0.02f}),
                        place);
    });
}
}

TEST_CASE("fingers touch buttons, readers and keys") {
    PlayerCrew crew(2);
    PlayingMember &me = crew.Host(), &colleague = crew[1];
    crew.AwaitWorlds();
    auto use = [&]<class T>(T*, bool othersSeeIt) {
        INFO(std::string(T::StaticClass().name));
        auto [thing, place, ahead] = me.Do([] {
            T& used = *GameObject::Find<T>();
            return std::tuple(used.transform.Position(), used.HandTarget()->Position(),
                              used.HandTarget()->Forward());
        });
        ahead.y = 0;
        Vector3 feet = place - ahead.Normalized() * 0.7f;
        me.Stand({feet.x, 0, feet.z}, thing);
        crew.Run(0.8);
        me.Tap(Key::E);
        float own = 9, seen = 9;
        for (int i = 0; i < 20; ++i) {
            crew.Frame();
            own = Min(own, Miss(me, place)), seen = Min(seen, Miss(colleague, place));
        }
        CHECK(own < 0.05f);
        if (othersSeeIt) CHECK(seen < 0.05f);
    };
    use((PushButtonInteractable*)nullptr, true);
    use((KeypadKey*)nullptr, false);
    use((BadgeReaderInteractable*)nullptr, true); // last: from now on, a reader hangs on its cord
}
