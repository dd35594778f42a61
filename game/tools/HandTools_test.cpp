// Tools for one kind of work each.
#include "engine/net/NetworkIdentity.h"
#include "engine/physics/BoxCollider.h"
#include "game/fleet/BotBreakdown.h"
#include "game/player/testing/TakePicture.h"
#include "game/shell/EggShellChunk.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/EggShellSync.h"
#include "game/tools/Chisel.h"
#include "game/tools/Wrench.h"
#include "game/tools/testing/AtTheEgg.h"

#include <doctest/doctest.h>

namespace {
class Robot : public Component, public BotBreakdown {
    COMPONENT(Robot, Component);

public:
    float condition = 0.1f;
    std::vector<float> effects;
    bool NeedsRepair() const override { return condition < 1; }
    float Condition01() const override { return condition; }
    bool ServerRepair(float more) override { return (condition = Min(1, condition + more)) == 1; }
    void PlayRepairEffect(Vector3, bool, float now) override { effects.push_back(now); }
};
COMPONENT_CLASS(Robot) {}
}

TEST_CASE("a chisel peels loose shell, also with the strike that breaks it") {
    AtTheEgg<Chisel> at("Chisel");
    auto loose = [&](PlayingMember& member) {
        return member.Do([] {
            std::vector<int> ids;
            GameObject::Find<EggShellManager>()->CollectPeelableChunkIds(ids);
            return ids;
        });
    };
    auto film = [&](const std::string& name) {
        for (int i = 0; i < 5; ++i) {
            at.crew.Run(0.06);
            TakePicture(at.crew, at.worker, fmt::format("{}-own-{}", name, i));
            Vector3 place = at.worker.Body()->WorldPosition();
            TakePicture(at.crew, at.host, fmt::format("{}-friend-{}", name, i),
                        place + Vector3{-1.9f, 1.6f, -1}, place + Vector3{0, 1.4f, 0.6f});
        }
    };
    at.host.Do([&] {
        RaycastHit hit;
        REQUIRE(Physics::Raycast(at.target - Vector3{0, 0, 1}, {0, 0, 1}, hit, 2));
        int chunk = hit.collider->gameObject.Get<EggShellChunk>()->ChunkId();
        GameObject::Find<EggShellSync>()->RequestHitChunk(chunk, 100);
        at.Tool(at.host).ServerSetDurabilityFraction(0); // one strike is left
    });
    at.crew.Run(0.5);
    REQUIRE(loose(at.worker).size() == 1);
    at.host.Do([&] {
        int chunk = loose(at.host)[0];
        float resistance = GameObject::Find<EggShellManager>()->PeelableChunk(chunk)->PeelResistance();
        GameObject::Find<EggShellSync>()->RequestPeelHit(chunk, resistance - 0.5f, nullptr);
    });
    at.worker.HoldButton();
    film("chisel");
    at.crew.RunUntil([&] { return loose(at.host).empty() && loose(at.worker).empty(); }, 5);
    CHECK(!at.Hands(at.worker).itemHolder->IsHoldingItem());
}

TEST_CASE("a wrench mends what is worn, and nothing else") {
    PlayerCrew crew(1);
    PlayingMember& me = crew.Host();
    Robot& robot = me.Do([&]() -> Robot& {
        GameObject& object = GameObject::Create("robot");
        object.transform.SetPosition({0, 0, -14});
        object.Add<BoxCollider>().SetBox({0, 0.6f, 0}, {0.8f, 1.2f, 0.8f});
        Robot& robot = object.Add<Robot>();
        object.Add<NetworkIdentity>();
        NetworkServer::Spawn(object);
        GameObject& wrench = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Wrench"), {0, 1, -16}, {});
        NetworkServer::Spawn(wrench);
        Player::Local()->gameObject.Get<NetworkItemSync>()->ServerGiveItem(wrench.Get<HeldItem>());
        return robot;
    });
    me.Stand({0, 0, -15.4f}, {0, 0.9f, -14});
    crew.Run(0.6);
    me.HoldButton();
    for (int i = 0; i < 5; ++i) crew.Run(0.07), TakePicture(crew, me, fmt::format("wrench-own-{}", i));
    crew.Run(4);
    CHECK(robot.effects == std::vector{0.35f, 0.6f, 0.85f, 1.0f});
    const HeldItem& wrench = *me.Body()->GetItemHolder()->CurrentItem();
    CHECK(wrench.Durability() == wrench.MaxDurability() - 4);
}
