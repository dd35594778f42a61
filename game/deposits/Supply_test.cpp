// What is buried in many eggs, and how high up: is it enough for everything that the work orders ask for?
// EGGSHIFT_EGGS=1000 checks that many.
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/daycycle/WorkOrderTrack.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/scanner/ScannerUpgradeManager.h"
#include "game/session/WorldSeed.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/testing/EggFacility.h"

#include <cstdlib>
#include <doctest/doctest.h>
#include <map>

TEST_CASE("every egg contains what the work orders ask for, within reach") {
    const char* eggs = std::getenv("EGGSHIFT_EGGS");

    EggFacility facility;
    EggTerrain& terrain = facility.terrain;
    auto& buried = *GameObject::Find<TerrainDepositManager>();

    // What all orders together use up, for the largest crew. Scanning leaves deposits in place, but a scanner without
    // upgrades doesn't see deep.
    constexpr int Crew = 4;
    std::map<ResourceType, int> asked, askedOfScanner;
    for (const auto& track : Assets::LoadAll<WorkOrderTrack>("Tasks"))
        for (int i = 0; i < track->Count(); ++i) {
            const WorkOrderStep& step = *track->At(i);
            using enum WorkOrderVerb;
            bool isDugOut =
                step.verb == ShredDeposits || step.verb == FindDeposits || step.verb == BurstArterySacks;
            if (step.verb != ScanDeposits && !isDugOut) continue;
            (isDugOut ? asked : askedOfScanner)[*step.Resource()] += step.TargetFor(Crew, 0.5f);
        }

    const auto& egg = *buried.gameObject.Get<EggMeshGenerator>();
    float scannerDepth = ScannerUpgradeManager::Instance()->ValueOf(ScannerUpgrade::Depth);
    const int count = eggs ? std::atoi(eggs) : 60;
    std::map<ResourceType, int> poor; // eggs
    for (int seed = 0; seed < count; ++seed) {
        WorldSeed::Set(seed, false);
        buried.StartRoutine(buried.InitializeRoutine(terrain));
        std::map<ResourceType, int> shallow;
        for (const Deposit& deposit : buried.Deposits()) {
            const TerrainDepositType& type = buried.KindOf(deposit);
            float outside = egg.GetOuterPoint(egg.SphereDirOf(deposit.localPosition)).Length();
            float scanDepth = 1 - deposit.localPosition.Length() / outside;
            shallow[type.resourceType] += type.scannable && scanDepth <= scannerDepth;
        }
        for (auto [resource, amount] : askedOfScanner) poor[resource] += shallow[resource] < amount;
        for (auto [resource, amount] : asked) poor[resource] += buried.CountInReach(resource) < amount;
    }
    for (auto [resource, amount] : poor) {
        INFO(std::string(TypeOf<ResourceType>().Names()[size_t(resource)]));
        CHECK(double(amount) / count <= 0.05);
    }
}
