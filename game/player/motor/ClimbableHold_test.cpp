#include "game/player/motor/ClimbableHold.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"

#include <doctest/doctest.h>

TEST_CASE("where a hand grabs a hold") {
    Peer peer({});
    Peer::Scope scope(peer);
    auto& hold = GameObject::Create("Hold").Add<ClimbableHold>();
    hold.transform.SetPose({0, 2, 0}, Quaternion::Euler(0, 90, 0)); // its x axis is the world's -z
    hold.pointGrabOffset = {0, 0.1f, 0};
    hold.lineGrabOffset = {0, 0.2f, 0};
    struct {
        HoldType type;
        float halfLength;
        Vector3 hit, grab;
    } cases[] = {{HoldType::Free, 1, {0, 2, 5}, {0, 2, 5}},
                 {HoldType::Point, 1, {0, 2, 5}, {0, 2.1f, 0}},
                 {HoldType::Line, 1, {3, 2, 0.5f}, {0, 2.2f, 0.5f}},
                 {HoldType::Line, 1, {0, 2, 5}, {0, 2.2f, 1}},
                 {HoldType::Line, 0, {0, 2, 5}, {0, 2.2f, 0}}};
    for (auto& [type, halfLength, hit, grab] : cases) {
        hold.holdType = type;
        hold.lineHalfLength = halfLength;
        CHECK(Distance(hold.GetConstrainedGrabPoint(hit), grab) < 0.001f);
    }
    CHECK(Distance(hold.GetWallNormal(), {-1, 0, 0}) < 0.001f);
    hold.allowedHand = HandAllowance::LeftOnly;
    CHECK(hold.CanGrabWithHand(true));
    CHECK(!hold.CanGrabWithHand(false));

    auto effects = std::make_shared<HoldGrabEffects>();
    effects->grabEffectTemplate = "Prefabs/Props/Bin";
    effects->effectOffset = {0, 0, 1};
    effects->alignToPickRotation = true;
    effects->effectScale = 0.5f;
    hold.grabEffects = effects;
    Quaternion pick = Quaternion::Euler(0, 180, 0);
    for (std::optional<Quaternion> rotation : {std::optional<Quaternion>(), std::optional(pick)}) {
        hold.PlayGrabEffects({0, 2, 0}, rotation);
        const Transform& effect = *hold.transform.Children().back();
        Vector3 facing =
            rotation ? Vector3(0, 0, -1) : Vector3(-1, 0, 0); // without a pick, along the wall's normal
        CHECK(Distance(effect.Position(), Vector3(0, 2, 0) + facing) < 0.001f);
        CHECK(Distance(effect.Forward(), facing) < 0.001f);
        CHECK(effect.WorldScale().x == doctest::Approx(0.5));
    }
}
