#include "game/menus/TipTriggers.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "game/agitation/AgitationManager.h"
#include "game/broadcast/PADirector.h"
#include "game/day/GamePause.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/DayClock.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/deposits/YolkSpecimen.h"
#include "game/economy/FinanceManager.h"
#include "game/facility/QuartersRoom.h"
#include "game/menus/DailyTaskUI.h"
#include "game/notices/Tips.h"
#include "game/pickups/ResourcePickup.h"
#include "game/player/GameManager.h"
#include "game/player/Interactable.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/ItemPickupWaypoint.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/items/ShopItemData.h"
#include "game/player/motor/GroundLayers.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/scanner/ResourceScannerApp.h"
#include "game/scanner/ScannerUpgradeManager.h"
#include "game/shop/ShopStateManager.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/terrain/TerrainTypeRegistry.h"
#include "game/tools/Bucket.h"
#include "game/tools/Chisel.h"
#include "game/tools/Dynamite.h"
#include "game/tools/Flashlight.h"
#include "game/tools/Hammer.h"
#include "game/tools/Jackhammer.h"
#include "game/tools/Maddock.h"

#include <algorithm>
#include <utility>

COMPONENT_CLASS(TipTriggers) {
    FIELDS(checkInterval, firstStepsSeconds, startTipAgainSeconds, stuckTipFirstSeconds,
           stuckTipIntervalSeconds, workArea, pingTipDay, inventoryTipDay, pingTipDelaySeconds,
           inventoryTipMinute, hotSwingsBeforeWarning, hotSwingForgetSeconds, hotWarningCooldown,
           stoppedSeconds, eggLayers, terrainScannerItem);
}

void TipTriggers::OnEnable() {
    FinanceManager::OnTransaction().Add(this, [this](int, const std::string& reason, bool) {
        if (reason == "Reason_Deposit_Payout" && IsAtWork()) Tips::Show("Tip_DepositPayout");
        if (reason == "Reason_Break_SleepAid") Tips::Show("Tip_SleepAidFee");
    });
    ResourceScannerApp::LocalScanPressed().Add(this, [this] {
        NoteDone("Tip_Order_Scan");
        OnScan();
    });
    HeldItem::LocalEffectiveUse().Add(this, [this](HeldItem& tool, bool isAlt, Vector3 place) {
        bool peels = dynamic_cast<Chisel*>(&tool) || (isAlt && dynamic_cast<Maddock*>(&tool));
        if (peels) NoteDone("Tip_Order_Peel");
        if (dynamic_cast<Hammer*>(&tool) && IsAtWork()) NoteDone("Tip_Order_Scaffold");
        OnWork(place);
    });
}

void TipTriggers::OnDisable() {
    FinanceManager::OnTransaction().Remove(this);
    ResourceScannerApp::LocalScanPressed().Remove(this);
    HeldItem::LocalEffectiveUse().Remove(this);
}

// The checks run again soon, and by the time another tip has gone, something else may be true.
static void Tell(const std::string& tip) {
    if (Tips::AreFree()) Tips::Show(tip);
}
static void Tell(const std::string& tip, float againSeconds, int most = 0) {
    if (Tips::AreFree()) Tips::ShowRepeating(tip, againSeconds, most);
}

template <class Tool>
static bool Carries(const Player& player) {
    return std::ranges::any_of(GameObject::FindAll<Tool>(),
                               [&](const Tool* tool) { return tool->holder == player.GetItemHolder(); });
}

void TipTriggers::Update() {
    _timer -= Time::Delta();
    if (_timer > 0) return;
    _timer = checkInterval;
    CheckFriends();
    CheckBreak();
    bool countsOnlyTheBed = BreakManager::IsSleepPhase();
    if (Player::IsAtScreen() || Day::IsGameOver() || countsOnlyTheBed) return;
    CheckQuarters();
    CheckHands();
    CheckPieces();
    CheckOrder();
    CheckDay();
    CheckCaves();
    CheckSac();
}

// Before the first fine, and even at an arcade game, where it is easy to lose track of time.
void TipTriggers::CheckBreak() {
    static constexpr const char* Tip = "Tip_BreakOver";
    const Player* player = Player::Local();
    if (player && BreakManager::OverstaysBreak(player->WorldPosition()))
        Tips::Explain(Tip, 2 * Tips::DisplaySeconds(), 0);
    else
        Tips::Withdraw(Tip);
}

// Players who wake up for the first time are facing a locked door. Those who got out need no tip.
void TipTriggers::CheckQuarters() const {
    const Player* player = Player::Local();
    if (!player) return;
    bool isOut = !QuartersRoom::IsInAnyQuarters(player->WorldPosition());
    if (isOut) Tips::MarkSeenQuietly("Tip_FirstSteps");
    const ShiftSummaryManager* shift = ShiftSummaryManager::Instance();
    bool hasBegun = BreakManager::IsDayActive(), knowsWayOut = Tips::HasSeen("Tip_FirstSteps");
    if (knowsWayOut) Tips::Withdraw("Tip_FirstSteps");
    if (hasBegun) Tips::Withdraw("Tip_WaitForCrew");
    if (!knowsWayOut)
        Tell("Tip_FirstSteps", firstStepsSeconds);
    else if (isOut && shift && shift->HudDay() == 1 && !hasBegun)
        Tell("Tip_WaitForCrew", firstStepsSeconds);
}

// Until the player has something to start with, as returning players may bring items that weren't lying there.
void TipTriggers::LeadToTools(bool isFirstDay) {
    const Player* player = Player::Local();
    bool hasSome = player && player->GetItemHolder()->HasItems();
    for (ItemPickupWaypoint* way : GameObject::FindAll<ItemPickupWaypoint>())
        if (hasSome)
            way->Cancel();
        else if (isFirstDay)
            way->Raise();
}

void TipTriggers::CheckHands() {
    constexpr float Again = 20;
    const Player* player = Player::Local();
    PlayerItemHolder* holder = player ? player->GetItemHolder() : nullptr;
    const HeldItem* item = holder ? holder->CurrentItem() : nullptr;
    if (!item) return;
    if (!item->HoldTip().empty()) Tell(item->HoldTip());
    const Collider* aimed = holder->Aim().Target().thing.Get();
    const auto* device = aimed ? aimed->gameObject.Get<Interactable>() : nullptr;
    if (device && device->TellsWhyNotAtOnce()) Tips::Explain(device->WhyNot(*holder).key, Again, 0);
}

// For players who have mined something but never had a bucket.
void TipTriggers::CheckPieces() const {
    static constexpr const char* Tip = "Tip_PiecesWantBucket";
    constexpr float AtTheFeet = 1.5f;
    const Player* player = Player::Local();
    if (!player) return;
    if (std::ranges::any_of(Bucket::All(),
                            [&](const Bucket* each) { return each->holder == player->GetItemHolder(); }))
        Tips::NoteDone(Tip);
    if (Tips::HasSeen(Tip) || !IsAtWork()) return;
    static const uint32_t pieces = Layers::Mask({"Debris"});
    Collider* near[64];
    size_t count = Physics::OverlapSphere(player->WorldPosition(), AtTheFeet, near, pieces);
    if (std::ranges::any_of(std::span(near, count), [](const Collider* each) {
            return each->gameObject.GetInParents<ResourcePickup>();
        }))
        Tell(Tip);
}

// Caves that the crew has dug into the egg are dark, and their entrances often too low or too high.
void TipTriggers::CheckCaves() {
    constexpr float Again = 30, Dark = 2;
    constexpr int MostTips = 3;
    Player* player = Player::Local();
    const auto* egg = GameObject::Find<EggTerrain>();
    if (!player || !egg) return;
    auto depth = [&](Vector3 place) { return -egg->DistanceOutsideEgg(egg->transform.ToLocalPoint(place)); };
    std::optional<PlayerCharacter::WayOn> way = player->GetCharacter()->FindWayOn();
    _stopped = way && depth(way->place) > 0 ? _stopped + checkInterval : 0;
    if (_stopped >= stoppedSeconds) {
        static constexpr const char* Ways[] = {"Tip_Crouch", "Tip_Jump", "Tip_DigWider"}; // by what helps
        Tips::Explain(Ways[size_t(way->by)], Again, MostTips);
    }

    constexpr float YolkShines = 5;
    const auto* yolk = GameObject::Find<YolkSpecimen>();
    bool isLit = yolk && Distance(yolk->transform.Position(), player->WorldPosition()) < YolkShines;
    if (Tips::HasSeen("Tip_Flashlight") || depth(player->WorldPosition()) < Dark || isLit ||
        !DailyTaskManager::IsGarageUnlocked("shop"))
        return;
    if (!Carries<Flashlight>(*player)) Tell("Tip_Flashlight");
}

// Players who come back before the host has noticed that they left are there twice for a while.
void TipTriggers::CheckFriends() {
    uint64_t me = 0;
    std::map<uint64_t, std::string> friends;
    for (const PlayerController* player : GameManager::GetKnownPlayers()) {
        friends[player->steamId] = player->DisplayName();
        if (player->IsLocalPlayer()) me = player->steamId;
    }
    if (friends.erase(me) == 0) return;
    const auto before = std::exchange(_friends, friends).value_or(friends);
    // News that had to wait for other tips may be out of date by now.
    auto tell = [](const char* news, const char* opposite, const std::string& name) {
        Tips::Withdraw(opposite, name);
        Tips::ShowUnremembered(news, name);
    };
    for (const auto& [id, name] : friends)
        if (!before.contains(id)) tell("Info_FriendCame", "Info_FriendLeft", name);
    for (const auto& [id, name] : before)
        if (!friends.contains(id)) tell("Info_FriendLeft", "Info_FriendCame", name);
}

// Players who have sold a bucket, or are carrying one with something in it, don't need to be told to fill one. Nor do
// those who have something that opens plating; dynamite itself explains how to light it.
static bool IsAtIt(const WorkOrderStep& step) {
    const Player* player = Player::Local();
    if (!player) return false;
    if (step.verb == WorkOrderVerb::BreachLayer)
        return Carries<Dynamite>(*player) || Carries<Jackhammer>(*player);
    if (step.verb != WorkOrderVerb::DepositBuckets) return false;
    return Tips::HasSeen("Tip_DepositPayout") ||
           std::ranges::any_of(Bucket::All(), [&](const Bucket* bucket) {
               return bucket->holder == player->GetItemHolder() && bucket->CurrentUnits() > 0;
           });
}

// The player has done what the tip suggests.
void TipTriggers::NoteDone(const std::string& tip) {
    _doneLast = tip;
    Tips::NoteDone(tip);
}

// Whether the player has broken something that the shredder needs in one piece.
static bool HoldsPiecesOf(const WorkOrderStep& step) {
    const PlayerItemHolder* holder = Player::Local() ? Player::Local()->GetItemHolder() : nullptr;
    const auto* bucket = holder ? dynamic_cast<const Bucket*>(holder->CurrentItem()) : nullptr;
    return bucket && step.verb == WorkOrderVerb::ShredDeposits && bucket->LockedType() &&
           bucket->LockedType() == step.Resource();
}

void TipTriggers::CheckOrder() {
    const DailyTaskManager* tasks = DailyTaskManager::Instance();
    if (const WorkOrderStep* done = tasks ? tasks->StepAt(tasks->StepIndex() - 1) : nullptr)
        for (const std::string& tip : {done->startTipId, done->stuckTipId}) Tips::Withdraw(tip);
    const WorkOrderStep* step = tasks ? tasks->CurrentStep() : nullptr;
    if (!step || !DailyTaskUI::IsShowing(*step)) return;
    const PADirector* announcer = PADirector::Instance();
    bool isBriefed = !announcer || !announcer->IsOnBanner();
    if (!step->startTipId.empty() && isBriefed && !IsAtIt(*step)) {
        Tell(step->startTipId);
        bool isForgotten = tasks->Progress() == 0 && _onStep >= startTipAgainSeconds && IsAtWork() &&
                           _doneLast != step->startTipId;
        if (isForgotten) Tell(step->startTipId, startTipAgainSeconds, 1); // by then they know it
    }
    const ScannerUpgradeManager* scanner = ScannerUpgradeManager::Instance();
    std::optional<ResourceType> wanted = step->Resource();
    if (scanner && wanted && !scanner->IsTypeUnlocked(*wanted) && scanner->IsTypeUnlockable(*wanted))
        Tell("Tip_ScannerSensitivity");
    if (HoldsPiecesOf(*step)) Tell("Tip_WholeNodule");
    CheckStuck(tasks->StepIndex(), tasks->Progress(), step->stuckTipId);
}

// Players who look for a layer with the deposit scanner will never find it.
void TipTriggers::OnScan() const {
    constexpr float Cooldown = 60;
    constexpr int MostTips = 3;
    const DailyTaskManager* tasks = DailyTaskManager::Instance();
    const WorkOrderStep* step = tasks ? tasks->CurrentStep() : nullptr;
    std::optional<ResourceType> wanted = step ? step->Resource() : std::nullopt;
    const ScannerUpgradeManager* scanner = ScannerUpgradeManager::Instance();
    const ShopStateManager* shop = ShopStateManager::Instance();
    if (!wanted || !scanner || scanner->IsTypeUnlockable(*wanted) || !shop || !eggLayers) return;
    bool isLayer = std::ranges::any_of(
        eggLayers->types, [&](const auto& type) { return type && type->resourceType == *wanted; });
    if (isLayer && terrainScannerItem && shop->IsItemUnlocked(*terrainScannerItem))
        Tips::ShowRepeating("Tip_DepositScannerLayer", Cooldown, MostTips);
}

// By the order, or because all orders are done.
static bool IsSentToYolk() {
    const DailyTaskManager* tasks = DailyTaskManager::Instance();
    return !tasks || !tasks->CurrentStep() || DailyTaskManager::AsksFor(WorkOrderVerb::BreachLayer) ||
           DailyTaskManager::AsksFor(WorkOrderVerb::FindYolk);
}

// Players who open the plating early see a sac glowing behind it, and take it for the yolk.
void TipTriggers::CheckSac() const {
    static constexpr const char* Tip = "Tip_YolkLater";
    constexpr float Sight = 8;
    const Camera* eye = Camera::Viewer();
    const auto* egg = GameObject::Find<EggTerrainSync>();
    RaycastHit hit;
    if (!eye || !egg || Tips::HasSeen(Tip) || !IsAtWork() || IsSentToYolk() ||
        !Physics::Raycast(eye->transform.Position(), eye->transform.Forward(), hit, Sight, GroundLayers()) ||
        !hit.collider->gameObject.GetInParents<EggTerrain>())
        return;
    const TerrainType* seen = egg->TypeAt(hit.point);
    if (seen && seen->resourceType == ResourceType::EggContainmentSac) Tell(Tip);
}

// Once could be chance. Players who keep striking where the egg is most sensitive should know, unless they were sent
// there.
void TipTriggers::OnWork(Vector3 place) {
    if (IsSentToYolk() || !AgitationManager::IsHotSpot(place)) return;
    if (Time::Unscaled() - std::exchange(_lastHotSwing, Time::Unscaled()) > hotSwingForgetSeconds)
        _hotSwings = 0;
    if (++_hotSwings < hotSwingsBeforeWarning) return;
    _hotSwings = 0;
    Tips::ShowRepeating("Tip_HighAgitation", hotWarningCooldown);
}

void TipTriggers::CheckStuck(int step, int progress, const std::string& tip) {
    if (std::exchange(_step, step) != step) _onStep = _withoutProgress = 0, _saidEarly = false;
    if (std::exchange(_progress, progress) != progress) _withoutProgress = 0;
    if (!IsAtWork()) return;
    _onStep += checkInterval;
    _withoutProgress += checkInterval;
    bool isEarly = !_saidEarly && !tip.empty() && _onStep >= stuckTipFirstSeconds;
    if ((!isEarly && _withoutProgress < stuckTipIntervalSeconds) || !Tips::AreFree()) return;
    _saidEarly = true;
    _withoutProgress = 0;
    Tips::ShowUnremembered(tip.empty() ? "Tip_StuckHandbook" : tip);
}

bool TipTriggers::IsAtWork() const {
    const Player* player = Player::Local();
    return player && BreakManager::IsWorkPhase() && workArea->GetBounds().Contains(player->WorldPosition());
}

void TipTriggers::CheckDay() {
    const ShiftSummaryManager* shift = ShiftSummaryManager::Instance();
    const DayClock* clock = BreakManager::Clock();
    if (!shift || !clock || !BreakManager::IsWorkPhase()) return;
    // Shown until the egg has landed, so that players who look up at once see it coming.
    if (BreakManager::IsWorkHudShown())
        Tips::Withdraw("Tip_EggArrives");
    else if (IsAtWork() && Day::EggTouchdownTime() - GameTime::Now() <= double(Tips::DisplaySeconds()))
        Tell("Tip_EggArrives");
    LeadToTools(shift->HudDay() == 1); // on later days players have tools in their pockets
    bool holdsItem = Player::Local() && Player::Local()->GetItemHolder()->IsHoldingItem();
    if (holdsItem && shift->HudDay() >= inventoryTipDay &&
        clock->InGameMinutes() >= float(inventoryTipMinute))
        Tell("Tip_Inventory");
    if (shift->HudDay() < pingTipDay || GameManager::PlayerCount() < 2) return;
    _pingDaySeconds += checkInterval;
    if (_pingDaySeconds >= pingTipDelaySeconds) Tell("Tip_Ping");
}
