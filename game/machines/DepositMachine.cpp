#include "game/machines/DepositMachine.h"

#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Tween.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/render/MeshRenderer.h"
#include "game/broadcast/PADirector.h"
#include "game/day/GamePause.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/devtools/PlaytestReport.h"
#include "game/economy/FinanceManager.h"
#include "game/economy/ResourceData.h"
#include "game/economy/ResourcePricing.h"
#include "game/machines/MachineIndicator.h"
#include "game/player/GameManager.h"
#include "game/player/PlayerController.h"
#include "game/player/items/PickupDiag.h"
#include "game/save/SaveManager.h"
#include "game/tunnel/TunnelTerrain.h"
#include "game/words/LocalizedText.h"
#include "game/words/Money.h"

COMPONENT_CLASS(DepositMachine) {
    FIELDS(exitStart, exitEnd, processDelay, conveyorOutDuration, exitDelay, enterFlapAnimator,
           exitFlapAnimator, flapSound, conveyorLoopSound, processingLoopSound, conveyorVolumeRange,
           conveyorPitchRange, conveyorTransitionSpeed);
    PRIVATE_FIELDS(bucketCountMinFill, inputText, outputText, inputBulb, outputBulb, inputIndicator,
                   outputIndicator);
    RPC(RpcStartInput);
    RPC(RpcStartDeposit);
    RPC(RpcStartExit);
    RPC(RpcFinishDeposit);
}

static PeerLocal<bool> s_acceptWithoutBadge;
bool& DepositMachine::AcceptWithoutBadge() { return *s_acceptWithoutBadge; }

bool DepositMachine::InAnyPipeline(uint32_t itemNetId) {
    for (DepositMachine* machine : GameObject::FindAll<DepositMachine>())
        if (machine->IsInside(itemNetId)) return true;
    return false;
}

static const PickupDiag::LockingMachine s_locks(&DepositMachine::InAnyPipeline);

// One that a client has put there is taken from it at once.
bool DepositMachine::ServerAccepts(HeldItem& item) {
    return dynamic_cast<IDepositable*>(&item) && item.ServerReclaimNow();
}

// A bucket's way through. There can be others in front of it and behind it, as each belt takes one at a time.
Routine DepositMachine::ServerProcess(Ref<HeldItem> item, uint32_t itemNetId, Seller seller) {
    item->ServerGiveToHost();
    item->ServerEnsureNetworkTransform();
    item->SuspendInterpolation();
    Hold(*item);
    Send<&DepositMachine::RpcStartInput>();
    Move(item, nullptr, enterStart, placementTweenDuration, Ease::OutQuad);
    co_await Seconds{double(placementTweenDuration)};

    co_await Until{[&] { return GameTime::Now() >= _readyTime; }};
    _readyTime = GameTime::Now() + double(conveyorInDuration);
    Send<&DepositMachine::RpcStartDeposit>(itemNetId);
    Move(item, enterStart, enterEnd, conveyorInDuration, Ease::InQuad);
    _inputProcessing = ++_inputActiveCount > 0;
    co_await Seconds{double(acceptDelay)};
    _accepting = false;
    co_await Seconds{double(Max(conveyorInDuration - acceptDelay, 0))};
    _inputProcessing = --_inputActiveCount > 0;

    Sale sale;
    if (auto* bucket = dynamic_cast<IDepositable*>(item.Get())) {
        sale.goods = bucket->GetGoods();
        sale.payout = CalculatePayout(sale.goods);
        bucket->OnMachineProcess();
    }
    co_await Seconds{double(processDelay)};

    co_await Until{[&] { return GameTime::Now() >= _exitReadyTime; }};
    _exitReadyTime = GameTime::Now() + double(conveyorOutDuration + exitDelay);
    if (auto* body = item ? item->gameObject.Get<Rigidbody>() : nullptr)
        body->detectCollisions = true; // pushes other things out of its way outside
    Send<&DepositMachine::RpcStartExit>(itemNetId);
    std::optional<Pose> place = MoveOut(item);
    _outputDispensing = ++_outputActiveCount > 0;
    ServerSell(sale, seller);
    co_await Seconds{double(conveyorOutDuration)};
    _outputDispensing = --_outputActiveCount > 0;

    if (item) ServerRelease(*item, place);
    ServerForget(itemNetId);
}

DepositMachine::Pose DepositMachine::PoseAt(const GameObject& point, const IDepositable& item) {
    Quaternion rotation = point.transform.Rotation();
    return {point.transform.Position() + rotation * item.DepositPositionOffset(),
            rotation * item.DepositRotationOffset()};
}

// From one point of the belts to another, or from where it is.
void DepositMachine::Move(const Ref<HeldItem>& item, const Ref<GameObject>& from, const Ref<GameObject>& to,
                          float seconds, Ease ease) {
    auto* bucket = dynamic_cast<IDepositable*>(item.Get());
    if (!bucket || !to) return;
    Pose start = from ? PoseAt(*from, *bucket) : Pose{item->transform.Position(), item->transform.Rotation()};
    Slide(*item, start, PoseAt(*to, *bucket), seconds, ease);
}

void DepositMachine::Slide(HeldItem& item, Pose from, Pose to, float seconds, Ease ease) {
    CancelTweens(item.gameObject);
    StartTween(item.gameObject, seconds,
               [&moved = item.transform, from, to](float share) {
                   moved.SetPose(Lerp(from.position, to.position, share),
                                 Slerp(from.rotation, to.rotation, share));
               },
               {.ease = ease});
}

// Emptied buckets stand in two rows on the belt until somebody takes them, starting with the row that is easier to
// see. Each goes as far as it can without pushing the one in front of it; only when both rows are full does it push.
std::optional<DepositMachine::Pose> DepositMachine::MoveOut(const Ref<HeldItem>& item) {
    constexpr float FromMiddle = 0.2f, Radius = 0.15f; // of a row, and of a bucket
    constexpr float ToDaylight = 0.75f;                // from exitStart: any nearer, it would be in the flap
    static const uint32_t items = Layers::Mask({"Items"});
    auto* bucket = dynamic_cast<IDepositable*>(item.Get());
    if (!bucket || !exitStart || !exitEnd) return {};

    Pose start = PoseAt(*exitStart, *bucket), end = PoseAt(*exitEnd, *bucket);
    Vector3 way = end.position - start.position, row = exitStart->transform.Forward() * FromMiddle;
    auto room = [&](Vector3 beside) {
        RaycastHit hit;
        Vector3 from = start.position + beside + exitStart->transform.Up() * Radius;
        bool isTaken = Physics::SphereCast(from, Radius, way, hit, way.Length(), items);
        return isTaken ? hit.distance : way.Length();
    };
    if (room(row) < ToDaylight && room(-row) >= ToDaylight) row = -row;
    float free = room(row);
    start.position += row;
    end.position = start.position + (free < ToDaylight ? way : way.Normalized() * free);
    Slide(*item, start, end, conveyorOutDuration, Ease::OutQuad);
    return end;
}

void DepositMachine::OnServerReload() {
    Super::OnServerReload();
    _inputActiveCount = _outputActiveCount = 0;
    _inputProcessing = _outputDispensing = false;
    _readyTime = _exitReadyTime = 0;
}

void DepositMachine::ServerRelease(HeldItem& item, const std::optional<Pose>& place) {
    if (place) item.transform.SetPose(place->position, place->rotation);
    LetGo(item);
    Send<&DepositMachine::RpcFinishDeposit>();
}

// Money

int DepositMachine::CalculatePayout(const DepositedGoods& goods) {
    const ResourceData* data = goods.type ? ResourceData::Find(*goods.type) : nullptr;
    if (!data) return 0;
    int base = Money::Limit(int64_t(goods.units) * data->centsPerUnit);
    int paid = ResourcePricing::Apply(*goods.type, base);
    if (paid > 0) ResourcePricing::ServerRecordSold(*goods.type);
    ResourcePricing::ServerReportPayout(base, paid);
    return paid;
}

void DepositMachine::ServerSell(const Sale& sale, const Seller& seller) {
    ServerAddToBatch(sale.payout);
    if (sale.payout > 0) {
        AwardDeposit(sale, seller);
        const char* resource =
            sale.goods.type ? TypeOf<ResourceType>().Names()[size_t(*sale.goods.type)] : "unknown";
        PlaytestReport::Sold("deposit", resource, sale.goods.units, sale.payout, sale.goods.fill);
    }
    ServerRemarkTunnelMaterial(sale.goods);
}

void DepositMachine::AwardDeposit(const Sale& sale, const Seller& seller) {
    if (seller.steamId == 0) return;
    FinanceManager::Credit(seller.steamId, sale.payout, seller.name, "Reason_Deposit_Payout");
    if (!DailyTaskManager::Instance()) return;
    bool isFull = sale.goods.fill >= _bucketCountMinFill;
    if (isFull) {
        ShiftSummaryManager::ServerReportWork(seller.steamId, WorkCategory::DepositBucket, 1);
    } else if (DailyTaskManager::AsksFor(WorkOrderVerb::DepositBuckets)) {
        if (PlayerController* player = GameManager::GetPlayerControllerFromSteamId(seller.steamId))
            player->ServerShowTip("Tip_BucketNotFull");
    }
    DailyTaskManager::ServerReportResource(WorkOrderVerb::DepositValue, *sale.goods.type, sale.payout);
    if (isFull) DailyTaskManager::ServerReportResource(WorkOrderVerb::DepositBuckets, *sale.goods.type, 1);
}

void DepositMachine::ServerRemarkTunnelMaterial(const DepositedGoods& goods) {
    if (!goods.type || !TunnelTerrain::IsTunnelResource(*goods.type)) return;
    int today = SaveManager::Today();
    if (std::exchange(_tunnelRemarkDay, today) == today) return;
    if (PADirector* announcer = PADirector::Instance()) announcer->ServerAnnounce("TunnelMaterialDeposited");
}
