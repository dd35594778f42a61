#include "game/deposits/YolkSpecimen.h"

#include "engine/base/Log.h"
#include "game/audio/PADirector.h"
#include "game/audio/music/MusicDirector.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/devtools/PlaytestReport.h"
#include "game/save/SaveManager.h"

COMPONENT_CLASS(YolkSpecimen) {
    PRIVATE_FIELDS(strikesToBreak, exposeAnnouncement);
    RPC(RpcExposed);
}

void YolkSpecimen::OnServerStart() {
    Super::OnServerStart();
    if (SaveManager::LoadInProgress()) return;
    PlaytestReport::Milestone("yolk_exposed");
    if (PADirector* announcer = PADirector::Instance()) announcer->ServerAnnounce(_exposeAnnouncement);
    StartRoutine(ServerExposedMusicNextFrame());
}

Routine YolkSpecimen::ServerExposedMusicNextFrame() {
    co_await NextFrame{};
    Send<&YolkSpecimen::RpcExposed>();
}

void YolkSpecimen::RpcExposed() { MusicDirector::PlayMoment(MusicMoment::YolkExposed); }

bool YolkSpecimen::BreakingIsTheOrder() {
    const DailyTaskManager* tasks = DailyTaskManager::Instance();
    const WorkOrderStep* step = tasks ? tasks->CurrentStep() : nullptr;
    return !step || step->verb == WorkOrderVerb::FindYolk;
}

void YolkSpecimen::ServerOnStruck(const Strike& strike) {
    if (BreakManager::IsSleepPhase()) return;
    if (BreakingIsTheOrder()) {
        DailyTaskManager::ServerReport(WorkOrderVerb::FindYolk, 1);
        if (ServerCountStrike() >= _strikesToBreak)
            NOT_BUILT("what comes out of the yolk, and the end of the game");
    }
    ServerShowHit(strike);
}
