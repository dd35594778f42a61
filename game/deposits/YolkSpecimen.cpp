#include "game/deposits/YolkSpecimen.h"

#include "engine/base/Log.h"
#include "engine/effects/CameraShaker.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/broadcast/PADirector.h"
#include "game/broadcast/music/MusicDirector.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/deposits/YolkUnrest.h"
#include "game/devtools/PlaytestReport.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/player/Player.h"
#include "game/player/items/ClientHands.h"
#include "game/save/SaveManager.h"
#include "game/services/Achievements.h"

COMPONENT_CLASS(YolkSpecimen) {
    PRIVATE_FIELDS(strikesToBreak, exposeAnnouncement, brokenAnnouncement, chickenPrefab, chickenSpawnOffset);
    RPC(RpcExposed);
    RPC(RpcReleased);
}

void YolkSpecimen::OnServerStart() {
    Super::OnServerStart();
    if (SaveManager::LoadInProgress()) return;
    PlaytestReport::Milestone("yolk_exposed");
    // There is plating all around it, so anyone who sees it has got through that.
    Achievements::ServerGrantCrew("BREACH");
    DailyTaskManager::ServerReportResource(WorkOrderVerb::BreachLayer, ResourceType::EggContainmentPlating,
                                           1);
    PADirector* announcer = PADirector::Instance(); // it asks for strikes
    if (BreakingIsTheOrder() && announcer) {
        announcer->ServerClearQueue("the yolk is in sight"); // it was about the way here
        announcer->ServerAnnounce(_exposeAnnouncement);
        _motorsCountFrom = Time::Now() - double(announcer->ServerQuietSeconds());
    }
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

std::string YolkSpecimen::StrikeTip() const {
    if (!BreakingIsTheOrder()) return "Tip_YolkLater";
    return BreakManager::IsSleepPhase() ? "Tip_YolkTomorrow" : "";
}

// Loose pieces above the yolk would hide it from players who strike it.
void YolkSpecimen::SwallowPieces() const {
    constexpr float Around = 1;
    auto* pickups = ResourcePickupManager::Instance();
    if (!pickups) return;
    while (ResourcePickup* piece = pickups->ServerFindNearest(transform.Position(), Around))
        if (!pickups->Collect(piece->Id)) break;
}

// A power tool's blows only count once the yolk has been announced, and then no faster than a hand's. Otherwise, anyone
// who drills through the plating would be done with the yolk before it has been seen.
bool YolkSpecimen::ServerCounts(const Strike& strike) {
    constexpr double ByHand = 0.8; // seconds from one blow to the next
    if (!BreakingIsTheOrder()) return false;
    const HeldItem* tool = strike.striker ? ClientHands::FindTool(*strike.striker, {strike.tool}) : nullptr;
    if (!tool || !tool->HasMotor()) return true;
    if (Time::Now() < _motorsCountFrom) return false;
    _motorsCountFrom = Time::Now() + ByHand;
    return true;
}

void YolkSpecimen::ServerOnStruck(const Strike& strike) {
    if (IsBroken() || BreakManager::IsSleepPhase()) return;
    if (ServerCounts(strike)) {
        bool wasAsked = DailyTaskManager::AsksFor(WorkOrderVerb::FindYolk);
        DailyTaskManager::ServerReport(WorkOrderVerb::FindYolk, 1);
        // The order remembers strikes that the yolk has forgotten because the flesh closed over it.
        bool isDone = wasAsked && !DailyTaskManager::AsksFor(WorkOrderVerb::FindYolk);
        if (ServerCountStrike() >= _strikesToBreak || isDone) return ServerBreak(strike.striker);
    }
    if (BreakingIsTheOrder()) SwallowPieces();
    ServerShowHit(strike);
}

void YolkSpecimen::ShowHit(Vector3 point, Vector3 normal) {
    Super::ShowHit(point, normal);
    if (auto* unrest = gameObject.Get<YolkUnrest>()) unrest->Crack(point);
}

void YolkSpecimen::ServerOnBreak(Connection*) {
    if (BreakManager* day = BreakManager::Instance())
        day->ServerBeginEndGame();
    else
        LogError("YolkSpecimen '{}': no BreakManager in scene", gameObject.name);
    if (_chickenPrefab)
        NetworkServer::Spawn(Instantiate(*_chickenPrefab, transform.ToWorldPoint(_chickenSpawnOffset), {}));
    else
        LogError("YolkSpecimen '{}': _chickenPrefab not assigned", gameObject.name);
    if (PADirector* announcer = PADirector::Instance()) {
        announcer->ServerClearQueue("the chicken is out"); // orders no longer matter
        announcer->ServerAnnounce(_brokenAnnouncement);
    }
    Achievements::ServerGrantCrew("YOLKED");
    PlaytestReport::Milestone("yolk_broken");
    Send<&YolkSpecimen::RpcReleased>();
}

void YolkSpecimen::RpcReleased() {
    MusicDirector::PlayMoment(MusicMoment::ChickenReleased);
    if (auto* unrest = gameObject.Get<YolkUnrest>()) unrest->LeaveLight();
    constexpr float Near = 12;
    const Player* player = Player::Local();
    CameraShaker* shaker = CameraShaker::Current();
    if (!player || !shaker || Distance(player->WorldPosition(), transform.Position()) >= Near) return;
    auto shake = shaker->StartShake(3, 8, 0.05f);
    shake->shift = 0; // whoever strikes it stands in a narrow hole, and would look out through the flesh
    shake->FadeOut(0.9f);
}
