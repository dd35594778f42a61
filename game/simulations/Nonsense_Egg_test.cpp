// Whatever a host does to the egg and around it, its guests play on.
#include "engine/net/NetworkServer.h"
#include "engine/net/NetworkTemplates.h"
#include "engine/net/testing/LyingHost.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Rigidbody.h"
#include "game/deposits/FreedDeposit.h"
#include "game/machines/ShreddingMachine.h"
#include "game/pickups/GenericPickup.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/scaffold/ScaffoldSync.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/EggShellSync.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/tunnel/TunnelTerrain.h"

#include <doctest/doctest.h>

// Without limits, some of these would take hours.
TEST_CASE("a guest plays on, whatever its host does to the egg and around it") {
    PlayerCrew crew(2);
    PlayingMember& guest = crew[1];
    crew.AwaitWorlds();
    constexpr size_t Many = 100'000;

    guest.Do([] {
        auto& shell = *GameObject::Find<EggShellSync>();
        std::vector<Vector4> spheres(Many, Vector4(0, 0, 0, 1));
        LyingHost::Call(shell, "RpcHitChunk", 0, -1.0f);
        LyingHost::Call(shell, "RpcHeal", std::optional(spheres), 0, 1, spheres);
        for (int i = 0; i < 300; ++i) {
            std::vector<int> ids;
            GameObject::Find<EggShellManager>()->CollectActiveChunkIds(ids);
            LyingHost::Call(shell, "RpcHitChunk", ids.back(), i % 2 ? -1.0f : 1e15f);
        }
    });
    crew.Run(0.5);

    guest.Do([] {
        std::vector<CarvePrimitive> shape(Many, CarvePrimitive::Sphere({}, 100));
        LyingHost::Call(*GameObject::Find<EggTerrainSync>(), "RpcApplyShapeCarveExcludeServer", shape, 1.0f);
        LyingHost::Call(*TunnelTerrain::Instance(), "RpcCarveShape", shape, 1.0f);
        for (float number : {-1.0f, -1e15f, 1e15f})
            LyingHost::Call(*GameObject::Find<EggTerrainSync>(), "RpcApplyTerraformExcludeServer",
                            Vector3(number, 0, 0), number, number, uint8_t(255));
        CHECK(!GameObject::Find<EggTerrain>()->Field().density.empty());
    });

    guest.Do([] {
        auto& scaffold = *GameObject::Find<ScaffoldSync>();
        ScaffoldSaveData data{.nextPieceId = INT32_MAX};
        for (int i = 0; i < int(Many); ++i) data.pieces.push_back({.pieceId = i, .gridCell = {i % 15, 0, 0}});
        LyingHost::Call(scaffold, "TargetLoadSnapshot", data.ToBytes());
        LyingHost::Call(scaffold, "RpcPlace", INT32_MAX, PieceType::Pole, Vector3Int{5, 0, 5}, uint8_t(0));
        LyingHost::Call(scaffold, "RpcPlace", 1, PieceType::Pole, Vector3Int{INT32_MAX, 0, 5}, uint8_t(0));
        CHECK(ScaffoldManager::Instance()->Grid().pieces.Size() == 15);

        // But everything that a crew can build, and no more: the more pieces there are, the more each one costs.
        constexpr int Side = 20;
        data.pieces.clear();
        for (int i = 0; i < Side * Side * Side; ++i)
            data.pieces.push_back({.pieceId = i, .gridCell = {i % Side, i / Side / Side, i / Side % Side}});
        LyingHost::Call(scaffold, "TargetLoadSnapshot", data.ToBytes());
        LyingHost::Call(scaffold, "RpcPlace", Side * Side * Side, PieceType::FullFloor, Vector3Int{},
                        uint8_t(0));
        CHECK(ScaffoldManager::Instance()->Grid().pieces.Size() == data.pieces.size());
    });
    crew.Run(0.5);
    CHECK(guest.HasWorld());
}

TEST_CASE("no deposit becomes a giant, whatever size its host claims") {
    PlayerCrew crew(2);
    crew.Host().Do([] {
        for (GameObject* original : NetworkTemplates::All())
            if (original->Get<FreedDeposit>()) NetworkServer::Spawn(Instantiate(*original, {0, 1, 20}, {}));
    });
    crew.Run(0.5);
    crew[1].Do([] {
        constexpr int RestoredScale = 6; // the field
        auto deposits = GameObject::FindAll<FreedDeposit>();
        CHECK(deposits.size() > 3);
        for (FreedDeposit* deposit : deposits) {
            LyingHost::Tell(*deposit, RestoredScale, Vector3::One() * 2);
            LyingHost::Tell(*deposit, RestoredScale, Vector3::One() * 10'000);
            CHECK(deposit->transform.LocalScale() == Vector3::One() * 2);
        }
    });
}

// The host no longer moves what the shredder takes. If it is loose, it falls by itself.
TEST_CASE("giants that fall don't hold up a guest for minutes") {
    PlayerCrew crew(2);
    crew.Host().Do([] {
        for (int i = 0; i < 10; ++i)
            GenericPickup::ServerSpawn(Assets::LoadTemplate("Prefabs/Pickups/Gold"), {0, 3, 20}, {}, {}, 0);
    });
    crew.Run(0.1);
    crew[1].Do([] {
        constexpr int Scale = 1; // the field
        auto pieces = GameObject::FindAll<GenericPickup>();
        CHECK(pieces.size() == 10);
        for (GenericPickup* piece : pieces) {
            LyingHost::Tell(*piece, Scale, 1000.0f);
            LyingHost::Call(*GameObject::Find<ShreddingMachine>(), "RpcSeizeItem", piece->NetId(),
                            Vector3(0, 3, 20), Quaternion());
            CHECK(piece->visual->transform.LocalScale().x > 100);
            CHECK(!piece->gameObject.Get<Rigidbody>()->IsKinematic());
        }
    });
    crew.Run(0.2);
    CHECK(crew[1].InWorld());
}
