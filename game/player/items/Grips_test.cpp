// Hands fit what they are holding. With EGGSHIFT_PICTURES=FOLDER, pictures are saved there.
#include "engine/geometry/Mesh.h"
#include "engine/objects/Assets.h"
#include "engine/physics/Testing.h"
#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "engine/render/Light.h"
#include "engine/render/Picture.h"
#include "engine/render/Renderer.h"
#include "game/player/body/PlayerCharacterModel.h"
#include "game/player/body/PlayerHandIK.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/motor/PlayerCharacter.h"

#include <doctest/doctest.h>

namespace {

struct Hands : SmallWorld {
    Collider& floor = Box({0, -5, 0}, {200, 10, 200});
    PlayerCharacter& character =
        *Instantiate(*Assets::LoadTemplate("Prefabs/PF_Player")).Get<PlayerCharacter>();
    PlayerItemHolder& holder = *character.gameObject.Get<PlayerItemHolder>();
    Animator& body = *character.GetModel()->gameObject.Get<Animator>();

    Hands() { character.Init(true); }
    void Go(double seconds) {
        for (int frames = int(seconds * 50 + 0.5); frames > 0; --frames) {
            character.UpdateInput({});
            character.GetModel()->UpdateModel(character.GetState(), {}, false, {}, 0.02f);
            holder.UpdateHolderRemote({});
            Run(0.02);
            holder.UpdateLate();
        }
    }
};

// Where the item's surface crosses the fist beside its middle, where a shaft can come out; relative to the wrist.
std::vector<Vector3> CutThroughFist(const HeldItem& item, const Transform& wrist) {
    constexpr float beside = 0.025f;
    std::vector<Vector3> cut;
    for (const Renderer* renderer : item.gameObject.GetAllInChildren<Renderer>()) {
        if (!renderer->GetMesh()) continue;
        const Mesh& mesh = *renderer->GetMesh();
        auto corner = [&](size_t i) {
            return wrist.ToLocalPoint(renderer->transform.ToWorldPoint(mesh.positions[mesh.indices[i]]));
        };
        for (size_t i = 0; i < mesh.indices.size(); ++i) {
            Vector3 a = corner(i), b = corner(i % 3 == 2 ? i - 2 : i + 1);
            if ((a.x < beside) != (b.x < beside)) cut.push_back(Lerp(a, b, (a.x - beside) / (a.x - b.x)));
        }
    }
    return cut;
}

void TakePictures(Hands& stage, const std::string& name) {
    const char* folder = getenv("EGGSHIFT_PICTURES");
    if (!folder) return;
    auto& eye = GameObject::Create("Eye").Add<Viewpoint>();
    auto take = [&](const char* view, Vector3 from, Vector3 to, float fieldOfView) {
        eye.fieldOfView = fieldOfView;
        eye.transform.SetPosition(from);
        eye.transform.LookAt(to);
        SavePng(RenderPicture(eye, 480, 480), std::string(folder) + "/" + name + view + ".png");
    };
    Vector3 hand = stage.body.Bone(HumanBone::RightHand)->Position();
    take("-eyes", stage.character.GetModel()->GetEyePosition(), {0, 1.5f, 2}, 70);
    take("-down", stage.character.GetModel()->GetEyePosition(), {0.25f, 0.9f, 0.7f}, 70);
    stage.character.GetModel()->SetSpectatorLook(true);
    take("-front", hand + Vector3{-0.5f, 0.35f, 0.8f}, hand, 45);
    take("-side", hand + Vector3{0.9f, 0.2f, 0.3f}, hand, 45);
    take("-whole", {2, 1.5f, 2}, {0, 1, 0}, 45);
    Destroy(eye.gameObject);
}
}

TEST_CASE("closed fingers fit around every tool's handle") {
    Hands tools;
    for (const std::string& path : Assets::List("Prefabs/Tools")) {
        Hands stage;
        GameObject* original = Assets::LoadTemplate(path);
        const auto* tool = original->Get<HeldItem>();
        if (!tool || tool->itemNameKey.empty()) continue; // not a tool, or one for developers only
        INFO(path);
        GameObject::Create("Light").Add<AmbientLight>();
        auto& item = *Instantiate(*original, {0, 1, 1}, {}).Get<HeldItem>();
        stage.holder.PickUp(item);
        stage.Go(1);

        Vector3 middle = PlayerHandIK::ToHandle(item.GripRadius());
        auto check = [&](HumanBone hand, const char* fingertips) {
            INFO(std::string(fingertips));
            const Transform& wrist = *stage.body.Bone(hand);
            float nearest = 9, inPalm = 0;
            for (Vector3 point : CutThroughFist(item, wrist)) {
                point.x = 0;
                nearest = Min(nearest, Distance(point, middle));
                if (Abs(point.y) < 0.019f && point.z > 0 && point.z < 0.08f)
                    inPalm = Max(inPalm, point.y + 0.019f);
            }
            CHECK_MESSAGE(nearest < item.GripRadius() + 0.006f,
                          "move or turn its Grip: a handle lies in it, along its x (PlayerHandIK.h)");
            CHECK_MESSAGE(inPalm < 0.012f, "it cuts into the palm: thicker than its gripRadius (HeldItem.h)");
            Vector3 tip = wrist.ToLocalPoint(wrist.FindChild(fingertips)->ToWorldPoint({0, 0, 0.045f}));
            CHECK_MESSAGE(tip.y < middle.y,
                          "fingers don't get round it: its gripRadius (HeldItem.h) is too large");
        };
        check(HumanBone::RightHand, "RightFingers/RightFingertips");
        if (item.HasSecondaryGrip()) check(HumanBone::LeftHand, "LeftFingers/LeftFingertips");
        TakePictures(stage, path.substr(path.rfind('/') + 1));
    }
}
