/*
 * Runs one burst of damage on the scaffolds as a routine: an optional light loosening, then the
 * main shake through ScaffoldSync, then a short wait before it requests its own end.
 */
#include "game/events/mishaps/ScaffoldBreakEvent.h"

#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "game/agitation/EggShakeEvent.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/scaffold/ScaffoldSync.h"

COMPONENT_CLASS(ScaffoldBreakEvent) {
    FIELDS(loosenAllBolts, shakeBoltFraction, fullyLooseShare, maxBoltsShaken, partialLoss, tail,
           scaffoldSync);
}

void ScaffoldBreakEvent::Awake() {
    Super::Awake();
    if (!scaffoldSync) LogError("ScaffoldBreakEvent: 'scaffoldSync' is not assigned.");
}

bool ScaffoldBreakEvent::ServerCanRun() const {
    const ScaffoldManager* scaffolds = ScaffoldManager::Instance();
    // Rattle and LoosenAll use the manager and scaffoldSync without checking them again, so they
    // rely on this.
    return scaffolds && scaffolds->IsInitialized() && !scaffolds->Grid().pieces.Empty() && scaffoldSync &&
           EggShakeEvent::Instance();
}

Routine ScaffoldBreakEvent::Rattle() {
    if (loosenAllBolts) LoosenAll();
    auto [shaken, loosened] =
        scaffoldSync->ServerShakeBolts(shakeBoltFraction, fullyLooseShare, maxBoltsShaken, partialLoss);
    LogInfo("[ScaffoldBreakEvent] rattled {} bolt(s), {} loose", shaken, loosened);
    if (tail > 0) co_await Seconds{tail};
    ServerRequestEnd();
}

// About half of all bolts
void ScaffoldBreakEvent::LoosenAll() {
    Random& random = Dice();
    std::vector<std::pair<int, int>> bolts; // pieces can fall while this runs
    for (const auto& [id, piece] : ScaffoldManager::Instance()->Grid().pieces)
        for (size_t i = 0; i < piece.boltTightness.size(); ++i) bolts.push_back({id, int(i)});
    // The roll is even around 0 and just positive results count, which spares about half. A roll
    // of 0.3 takes 0.3 of the tightness, while -0.2 leaves the bolt alone.
    for (auto [piece, bolt] : bolts)
        if (float loss = random.Float(-0.5f, 0.5f); loss > 0)
            scaffoldSync->ServerLoosenBolt(piece, bolt, loss);
}
