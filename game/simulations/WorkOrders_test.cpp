// A player to whom nobody explains anything works through all the orders, from the first strike to the yolk, with what
// the facility offers and the tips mention, and sees the end of the story. A part of each order is done by hand; the
// rest, which is more of the same, is counted as done.
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Physics.h"
#include "game/broadcast/PAHistory.h"
#include "game/computer/testing/Desk.h"
#include "game/creatures/chicken/Chicken.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/DayClock.h"
#include "game/daycycle/GameEndController.h"
#include "game/deposits/FreedDeposit.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/deposits/TerrainDepositType.h"
#include "game/deposits/YolkSpecimen.h"
#include "game/economy/FinanceManager.h"
#include "game/facility/BadgeReader.h"
#include "game/fleet/garage/GarageDoor.h"
#include "game/fleet/garage/GarageTerminal.h"
#include "game/machines/DepositMachine.h"
#include "game/machines/ShreddingMachine.h"
#include "game/notices/HudWaypoints.h"
#include "game/notices/Tips.h"
#include "game/notices/WaypointTarget.h"
#include "game/pickups/ResourcePickup.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/scaffold/ScaffoldBoltVisual.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/scaffold/ScaffoldSync.h"
#include "game/scaffold/Toolbox.h"
#include "game/scanner/ScannerShopApp.h"
#include "game/services/testing/Earned.h"
#include "game/shell/EggShellChunk.h"
#include "game/shell/EggShellManager.h"
#include "game/shop/ShopApp.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/tools/Blowtorch.h"
#include "game/tools/Bucket.h"
#include "game/tools/Dynamite.h"

#include <doctest/doctest.h>

namespace {
using enum WorkOrderVerb;

class Apprentice {
public:
    Apprentice() {
        _crew.frameSeconds = 0.04;
        _crew.BeginShift();
        HearEarned(_me, earned);
    }

    std::string earned; // achievements

    static bool IsAt(const std::string& id) {
        constexpr float Near = 8;
        const WaypointTarget* target = WaypointTarget::Find(id);
        return target && Distance(target->transform.Position(), Player::Local()->transform.Position()) < Near;
    }

    // The order has arrived, with a mark and a tip.
    void Begin(WorkOrderVerb verb) {
        const WorkOrderStep* step = _me.Do([] { return DailyTaskManager::Instance()->CurrentStep(); });
        REQUIRE(step);
        INFO(step->descriptionKey);
        REQUIRE(step->verb == verb);
        bool isMarked = false, isTipped = false;
        _crew.RunUntil(
            [&] {
                return _me.Do([&] {
                    for (const std::string& id : step->startWaypointTargetIds)
                        isMarked |= HudWaypoints::IsShowing(id) ||
                                    IsAt(id); // marks disappear when the player arrives
                    for (const char* first : {"first-tools", "errand"})
                        isMarked |= HudWaypoints::IsShowing(first);
                    isTipped = Tips::HasSeen(step->startTipId);
                    return isMarked && isTipped;
                });
            },
            60);
        CHECK(isMarked);
        CHECK(isTipped);
    }
    int Progress() {
        return _me.Do([] { return DailyTaskManager::Instance()->Progress(); });
    }
    int OrderIndex() {
        return _me.Do([] { return DailyTaskManager::Instance()->StepIndex(); });
    }
    bool Asks(WorkOrderVerb verb) {
        return _me.Do([&] { return DailyTaskManager::AsksFor(verb); });
    }
    bool IsOpen(const std::string& door) {
        return _me.Do([&] { return GameObject::FindById(door)->Get<GarageDoor>()->IsOpen(); });
    }
    // Counts all but one of the same as done.
    void LeaveOne() {
        _me.Do([] {
            const DailyTaskManager& orders = *DailyTaskManager::Instance();
            const WorkOrderStep& step = *orders.CurrentStep();
            DailyTaskManager::ServerReportResource(step.verb, step.resource.value_or(ResourceType::EggTissue),
                                                   orders.StepTarget() - orders.Progress() - 1);
        });
    }

    void Peel() {
        Begin(PeelShell);
        Vector3 target = _me.Do([] {
            RaycastHit hit;
            Physics::Raycast({0, 0.8f, -9}, {0, 0, 1}, hit, 9);
            return hit.point;
        });
        Take("kit-pickaxe-1");
        StandAtEgg(target);
        auto loose = [&] {
            return _me.Do([] {
                std::vector<int> ids;
                GameObject::Find<EggShellManager>()->CollectPeelableChunkIds(ids);
                return ids;
            });
        };
        Strike([&] { return !loose().empty(); }, 30);
        REQUIRE(!loose().empty());
        CHECK(Progress() == 0);
        Take("kit-chisel-1");
        _hole = _me.Do(
            [&] { return GameObject::Find<EggShellManager>()->PeelableChunk(loose()[0])->WorldCenter(); });
        StandAtEgg(_hole);
        LeaveOne();
        CHECK(!IsOpen("shop-door"));
        Strike([&] { return !Asks(PeelShell); }, 15);
        _crew.Run(2);
        CHECK(IsOpen("shop-door"));
    }

    void Sell() {
        Begin(DepositBuckets);
        auto pieces = [&] {
            return _me.Do([] {
                std::vector<ResourcePickup*> found = GameObject::FindAll<ResourcePickup>();
                std::erase_if(found, [](ResourcePickup* piece) {
                    return piece->Id < 0 || piece->Type != ResourceType::EggTissue;
                });
                return found;
            });
        };
        auto dig = [&](const char* tool, double seconds) {
            Take(tool);
            StandAtEgg(_hole);
            Strike([&] { return pieces().size() >= 4; }, seconds);
        };
        dig("kit-shovel-1", 30);
        if (pieces().empty()) { // there is something hard in the way
            dig("kit-pickaxe-1", 15);
            dig("kit-shovel-1", 30);
        }
        REQUIRE(!pieces().empty());

        Take("kit-bucket-1");
        auto& bucket = static_cast<Bucket&>(*Held());
        for (int tries = 0; tries < 12 && !pieces().empty() && bucket.Fill() < 0.5f; ++tries) {
            Vector3 place = _me.Do([&] { return pieces()[0]->transform.Position(); });
            Vector3 outward = place.Flat().Normalized();
            _me.Stand(Vector3{place.x, -1.5f, place.z} + outward, place);
            _crew.Run(0.6);
            Strike(0.5);
        }
        REQUIRE(bucket.CurrentUnits() > 0);
        _me.Do([&] { // how much comes out of the hole is random
            bucket.ApplyItemSaveData({{"hasType", "True"},
                                      {"lockedType", std::to_string(int(ResourceType::EggTissue))},
                                      {"units", "5"}});
        });
        LeaveOne();
        SellBucket(DepositBuckets);
    }

    void Build() {
        Begin(PlaceScaffold);
        Take(Buy<Toolbox>("Toolbox"), {0, 0, 1});
        Vector3 foot = _me.Do([] { return ScaffoldManager::Instance()->Grid().CellToWorld({11, 0, 7}); });
        _me.Stand(foot + Vector3{1.2f, 0.05f, -2.6f}, foot);
        _crew.Run(0.8);
        LeaveOne();
        Strike(0.06);
        Bolt(foot, PlaceScaffold);
        CHECK(!Asks(PlaceScaffold));
    }

    void Shred() {
        Begin(ShredDeposits);
        BuyAt("depot");
        Shred("Deposits/Nodule");
        _crew.Run(2);
        CHECK(!IsOpen("break-room-door")); // it opens at noon
    }
    void Shred(const char* kind) {
        ShreddingMachine& shredder =
            _me.Do([]() -> ShreddingMachine& { return *GameObject::Find<ShreddingMachine>(); });
        auto at = [&](Vector3 place) {
            return _me.Do([&] { return shredder.transform.ToWorldPoint(place); });
        };
        BadgeReader& reader = *_me.Do([&] { return shredder.gameObject.GetInChildren<BadgeReader>(); });
        Take(_me.Do([&]() -> GameObject& {
            auto type = Assets::Load<TerrainDepositType>(kind);
            return FreedDeposit::ServerSpawnLoose(type.get(), at({2, 0.5f, 3}), {}, {}, 0)->gameObject;
        }));
        Use(reader);
        _me.Stand(at({0.1f, 0.05f, 2.2f}), at({0.1f, 1.1f, 0.8f}));
        _crew.Run(0.6);
        LeaveOne();
        const int index = OrderIndex();
        _me.Tap(Key::Q);
        Wait([&] { return OrderIndex() > index; }, 8);
        CHECK(OrderIndex() == index + 1);
        _me.Do([&] { reader.ServerEvictBadge(); });
    }

    // Noon comes, and the break room opens.
    void SeeBreakRoom() {
        _me.Do([] { BreakManager::Clock()->SetTime(12, 0); });
        _crew.Run(3);
        CHECK(IsOpen("break-room-door"));
        _me.Do([] { BreakManager::Clock()->SetTime(14, 0); });
        _crew.Run(3);
        CHECK(_me.Do([] { return BreakManager::IsWorkPhase(); }));
    }

    void Scan() {
        Begin(ScanDeposits);
        Desk desk(_crew, "scanner-station");
        desk.SignIn(_me);
        desk.SitDown(_me);
        for (int scans = 0; scans < 9 && Asks(ScanDeposits); ++scans) { // each at another place
            constexpr int Charges = 3;
            if (scans > 0 && scans % Charges == 0) _crew.Run(60); // it cools down
            if (Progress() > 0) LeaveOne();
            desk.Click(_me, "Scan");
            _crew.Run(2);
            desk.PointAt(_me, "Right");
            Strike(2);
        }
        CHECK(!Asks(ScanDeposits));
        Leave(desk);
    }

    void Upgrade() {
        Begin(UpgradeScanner);
        Desk desk(_crew, "scanner-shop");
        desk.SignIn(_me);
        desk.SitDown(_me);
        desk.Click(_me, "Pay");
        _crew.Run(1);
        CHECK(!Asks(UpgradeScanner));
        Leave(desk);
    }

    // Two storeys are already there; a pole on top of them makes the third.
    void BuildHigher() {
        Begin(ScaffoldHeight);
        using enum PieceType;
        Vector3 foot = _me.Do([&] {
            auto& sync = *GameObject::Find<ScaffoldSync>();
            for (int y : {0, 2}) {
                for (int x : {11, 12})
                    for (int z : {7, 8}) sync.ServerPlacePreBuilt(Pole, {x, y, z}, 0, nullptr);
                for (int side : {0, 2}) {
                    sync.ServerPlacePreBuilt(CrossBeamH, {23 + side, y + 2, 16}, 0, nullptr);
                    sync.ServerPlacePreBuilt(CrossBeamH, {24, y + 2, 15 + side}, 1, nullptr);
                }
                sync.ServerPlacePreBuilt(FullFloor, {24, y + 2, 16}, 0, nullptr);
            }
            return ScaffoldManager::Instance()->Grid().CellToWorld({11, 4, 7});
        });
        Take(*_me.Do([] { return &GameObject::FindAll<Toolbox>().back()->gameObject; }));
        _me.Stand(foot + Vector3{1.6f, 0.15f, 1.6f}, foot);
        _crew.Run(0.8);
        Strike(0.06);
        CHECK(Progress() < 9);
        _me.Stand(foot + Vector3{1.6f, 0.15f, 1.6f}, foot + Vector3{5, 0, 5});
        _me.Tap(Key::Q); // the box would be in front of the bolt
        _crew.Run(0.5);
        Bolt(foot, ScaffoldHeight);
        CHECK(!Asks(ScaffoldHeight));
    }

    void SellMore() {
        Begin(DepositValue);
        Take("kit-bucket-2");
        _me.Do([&] {
            Held()->ApplyItemSaveData({{"hasType", "True"}, {"lockedType", "1"}, {"units", "10"}});
        });
        LeaveOne();
        SellBucket(DepositValue);
    }

    // In some eggs, all of them are too high, and the order would soon count as done.
    void Provide(const char* kind) {
        _me.Do([&] {
            auto type = Assets::Load<TerrainDepositType>(kind);
            FreedDeposit::ServerSpawnLoose(type.get(), {-30, 0.5f, 5}, {}, {}, 0);
        });
    }

    // Later on, the robot has the buckets.
    void SellToShredder() {
        Begin(DepositValue);
        Shred("Deposits/Nodule");
    }

    void BuyRobot() {
        Begin(BuyRobots);
        CHECK(IsOpen("garage-door"));
        _me.Do([&] { FinanceManager::Credit(_me.Player()->steamId, 80000, "", "Reason_Deposit_Payout"); });
        BuyAt("pad_collector_1");
        CHECK(!Asks(BuyRobots));
    }

    void Burst() {
        Provide("Deposits/ArterySack");
        Begin(BurstArterySacks);
        Take("kit-pickaxe-2");
        Vector3 sack = Uncover("ArterySack");
        StandInCave(sack);
        LeaveOne();
        for (int tries = 0; tries < 8 && Asks(BurstArterySacks); ++tries) {
            _me.LookAt(_me.Do([&] {
                for (FreedDeposit* each : GameObject::FindAll<FreedDeposit>()) {
                    if (each->Resource != ResourceType::EggArterySack) continue;
                    if (Distance(each->transform.Position(), _cave) > 1.8f) // it has rolled away
                        each->ServerRecoverTo(_cave + (sack - _cave) * 0.6f, {});
                    return each->transform.Position();
                }
                return sack;
            }));
            Strike([&] { return !Asks(BurstArterySacks); }, 3);
        }
        CHECK(!Asks(BurstArterySacks));
    }

    void ShredGrub() {
        Provide("Deposits/Grub");
        Begin(ShredDeposits);
        Shred("Deposits/Grub");
    }

    void Breach() {
        Begin(BreachLayer);
        GameObject* stick = &Buy<Dynamite>("Dynamite");
        Take(*stick, {0, 0, 1});
        _me.Tap(Key::Digit2);
        _crew.Run(0.5);
        Take(Buy<Blowtorch>("Blowtorch"), {0, 0, 1});
        Vector3 surface = _me.Do([&] {
            auto& shape = *GameObject::Find<EggMeshGenerator>();
            return shape.transform.ToWorldPoint(shape.GetOuterPoint({1, 0, 0}));
        });
        Dig(surface - Vector3{0.6f, 0, 0}); // almost to the plating
        BlowUp(*stick, surface);
        for (int more = 0; Asks(BreachLayer) && more < 2; ++more) { // one can stick where it is no use
            _me.Tap(Key::Digit1);
            _crew.Run(0.5);
            stick = &Buy<Dynamite>("Dynamite");
            Take(*stick, {0, 0, 1});
            BlowUp(*stick, surface);
        }
        CHECK(!Asks(BreachLayer));
    }

    // In the cave, with the stick in the first slot and a blowtorch in the second
    void BlowUp(GameObject& stick, Vector3 surface) {
        Vector3 egg = _me.Do([] { return GameObject::Find<EggMeshGenerator>()->transform.Position(); });
        StandInCave(egg - Vector3{0, 1.5f, 0});
        _me.Tap(Key::Digit1);
        _crew.Run(0.5);
        _me.Tap(Key::Q);
        _crew.Run(1);
        _me.Tap(Key::Digit2);
        Ref<Dynamite> dynamite = stick.Get<Dynamite>();
        Vector3 inward = (egg - _cave).Normalized(); // it may have rolled away
        _me.Do([&] { dynamite->ServerRecoverTo(_cave + inward * 1.1f - Vector3{0, 1, 0}, {}); });
        for (float aside : {0.0f, 0.6f, -0.6f}) { // something may be in front of it
            if (!dynamite || dynamite->IsLit()) break;
            _me.Stand(_cave + Vector3{0, -1.05f, aside}, _me.Do([&] { return stick.transform.Position(); }));
            _crew.Run(0.8);
            Strike([&] { return !dynamite || dynamite->IsLit(); }, 2);
        }
        _me.Stand({surface.x + 6, -1.45f, 0}, _cave);
        for (int second = 0; Asks(BreachLayer) && second < 8; ++second) _crew.Run(1);
    }

    void FindYolk() {
        Begin(WorkOrderVerb::FindYolk);
        _me.Tap(Key::Digit1);
        _crew.Run(0.5);
        Take(Buy<Bucket>("Bucket"), {0, 0, 1}); // the robot uses the others
        _me.Tap(Key::Digit2);
        _crew.Run(0.5);
        Take(Find("kit-shovel-2"), {0, 0, 1});
        Vector3 heart = _me.Do([] { return GameObject::Find<EggTerrain>()->transform.Position(); });
        auto yolk = [&] { return _me.Do([] { return GameObject::Find<YolkSpecimen>(); }); };
        for (int side = 0; side < 4 && !yolk(); ++side) { // something harder may be in front of it
            Vector3 aside = Quaternion::Euler(0, float(side) * 90, 0) * Vector3{0.5f, 0, 0};
            _me.Stand(heart - aside - Vector3{0, 1.4f, 0}, heart - Vector3{0, 2.4f, 0});
            _crew.Run(1);
            Strike(yolk, 15);
        }
        REQUIRE(yolk());
        _me.Do([&] { // and all around it
            auto& flesh = *GameObject::Find<EggTerrainSync>();
            Vector3 place = flesh.transform.ToLocalPoint(yolk()->transform.Position());
            flesh.ServerCarve({{CarvePrimitiveType::Sphere, place, {}, {0.9f, 0, 0}}}, 1);
        });
        // Dug pieces are in the way until a bucket takes them.
        for (int tries = 0; tries < 16 && Asks(WorkOrderVerb::FindYolk); ++tries) {
            Vector3 aside = Quaternion::Euler(0, float(tries / 2) * 75, 0) * Vector3{0.5f, 0, 0};
            _me.Stand(heart + aside - Vector3{0, 1.4f, 0},
                      _me.Do([&] { return yolk()->transform.Position(); }));
            _me.Tap(tries % 2 ? Key::Digit2 : Key::Digit1);
            _crew.Run(0.7);
            Strike([&] { return !Asks(WorkOrderVerb::FindYolk); }, tries % 2 ? 4 : 1.5);
        }
        CHECK(!_me.Do([] { return DailyTaskManager::Instance()->CurrentStep(); }));
    }

    // Always being where it runs soon catches it.
    void CatchChicken() {
        Chicken* chicken = _me.Do([] { return GameObject::Find<Chicken>(); });
        REQUIRE(chicken);
        auto place = [&] {
            return _me.Do([&] { return chicken->transform.Position() + Vector3{0, 0.3f, 0}; });
        };
        Wait([&] { return chicken->State() == Chicken::ChickenState::Wandering; }, 20);
        while (Held()) {
            _me.Tap(Key::Q);
            _crew.Run(0.6);
        }
        for (int tries = 0; tries < 60 && Held() != chicken; ++tries) {
            _me.Stand(place() - Vector3{0, 0.25f, 1}, place());
            _crew.Run(0.1);
            _me.LookAt(place());
            _me.Tap(Key::E);
            _crew.Run(0.3);
        }
        REQUIRE(Held() == chicken);
    }

    void LetItGo() {
        _crew.Run(3); // the way to the gate opens
        _me.Stand({0, 0.05f, 30}, {0, 1, 33});
        _crew.Run(0.8);
        _me.Tap(Key::Q);
        auto hasEscaped = [] { return GameEndController::Ending() == GameEnding::Escaped; };
        Wait([&] { return _me.Do(hasEscaped); }, 20);
        CHECK(_me.Do(hasEscaped));
    }

    // What the announcer left unsaid about the orders. The first one is part of the day's greeting, and the last one
    // can wait until the yolk has been found.
    std::string Unsaid() {
        return _me.Do([] {
            std::string unsaid;
            const DailyTaskManager& orders = *DailyTaskManager::Instance();
            for (int i = 1; orders.StepAt(i + 1); ++i)
                for (std::string id :
                     {orders.StepAt(i)->startAnnouncementId, orders.StepAt(i - 1)->unlockNameKey}) {
                    if (id.starts_with("WorkOrder_")) id.erase(0, 10);
                    if (!id.empty() && PAHistory::TimesSaid(id) == 0) unsaid += id + " ";
                }
            return unsaid;
        });
    }

private:
    GameObject& Find(const std::string& id) {
        return _me.Do([&]() -> GameObject& {
            if (GameObject* found = GameObject::FindById(id)) return *found;
            throw std::runtime_error("there is no " + id);
        });
    }
    // Into a free hand, after putting down what it held
    void Take(GameObject& item, Vector3 from = {0, 0, -1}) {
        if (Held()) {
            _me.Tap(Key::Q);
            _crew.Run(0.6);
        }
        Vector3 place = _me.Do([&] { return item.transform.Position(); });
        _me.Stand(place + from, place);
        _crew.Run(0.6);
        for (int tries = 0; tries < 3 && !Held(); ++tries) {               // robots drive through in between
            _me.LookAt(_me.Do([&] { return item.transform.Position(); })); // it may have rolled
            _crew.Run(0.2);
            _me.Tap(Key::E);
            _crew.Run(0.5);
        }
        REQUIRE(Held());
        REQUIRE(&Held()->gameObject == &item);
    }
    void Take(const std::string& id) { Take(Find(id)); }
    HeldItem* Held() {
        return _me.Do([&] { return _me.Body()->GetItemHolder()->CurrentItem(); });
    }
    // At a pole's foot, with a hammer
    void Bolt(Vector3 foot, WorkOrderVerb order) {
        Take("kit-hammer-1");
        _me.Stand(foot + Vector3{0.9f, 0.1f, 1}, foot + Vector3{0.2f, 0.3f, 0.1f});
        _crew.Run(0.8);
        Strike([&] { return !Asks(order); }, 20);
    }
    template <class Condition>
    void Wait(Condition isDone, double seconds) {
        for (double end = _crew.Now() + seconds; _crew.Now() < end && !isDone();) _crew.Frame();
    }
    // With the badge, standing in front of it
    void Use(BadgeReader& reader) {
        Vector3 place = _me.Do([&] { return reader.transform.ToWorldPoint({0, -0.05f, 0.05f}); });
        Vector3 before = place + _me.Do([&] { return reader.transform.Forward(); }) * 0.8f;
        _me.Stand({before.x, 0.05f, before.z}, place);
        _crew.Run(0.6);
        _me.Tap(Key::E);
        _crew.Run(0.8);
        REQUIRE(reader.HasBadge());
    }
    // The badge stays in until everything is paid for, and then comes out.
    void BuyAt(const std::string& terminalId) {
        GarageTerminal& terminal = *_me.Do([&] {
            for (GarageTerminal* each : GameObject::FindAll<GarageTerminal>())
                if (each->TerminalId() == terminalId) return each;
            throw std::runtime_error("there is no terminal " + terminalId);
        });
        Use(*_me.Do([&] { return terminal.gameObject.GetInChildren<BadgeReader>(); }));
        _crew.Run(3);
        CHECK(terminal.IsUnlocked());
        _me.Tap(Key::E);
        _crew.Run(1);
    }
    void Leave(Desk& desk) {
        desk.StandUp(_me);
        _me.Do([&] { desk.Station(_me).GetBadgeReader()->ServerEvictBadge(); });
        _crew.Run(1);
    }
    template <class Tool>
    GameObject& Buy(const std::string& name) {
        auto all = [&] { return _me.Do([] { return GameObject::FindAll<Tool>(); }); };
        std::vector<Tool*> before = all();
        Desk desk(_crew, "item-shop");
        desk.SignIn(_me);
        desk.SitDown(_me);
        _me.Do([&] {
            int slot = 0;
            ShopApp& shop = *desk.On<ShopApp>(_me);
            for (const char* catalog : {"Tools", "Supplies", "Scaffolding", "Special"})
                for (const auto& item :
                     Assets::Load<ShopCatalog>(std::string("Shop Catalogs/") + catalog)->items) {
                    if (item->name == name) shop.Send<&ShopApp::CmdAddToCart>(slot);
                    ++slot;
                }
        });
        _crew.Run(0.3);
        desk.Click(_me, "ViewCart");
        _crew.Run(0.5);
        desk.Click(_me, "Pay");
        _crew.Run(4);
        Leave(desk);
        for (Tool* tool : all())
            if (std::ranges::find(before, tool) == before.end()) return tool->gameObject;
        throw std::runtime_error("nothing fell out of the hatch for " + name);
    }
    void SellBucket(WorkOrderVerb order) {
        DepositMachine& machine =
            _me.Do([]() -> DepositMachine& { return *GameObject::Find<DepositMachine>(); });
        auto at = [&](Vector3 place) {
            return _me.Do([&] { return machine.transform.ToWorldPoint(place); });
        };
        BadgeReader& reader = *_me.Do([&] { return machine.gameObject.GetInChildren<BadgeReader>(); });
        Use(reader);
        _me.Stand(at({1.9f, 0, 2}), at({1.9f, 0.9f, 0.62f}));
        _crew.Run(0.6);
        _me.Tap(Key::Q);
        Wait([&] { return !Asks(order); }, 15);
        CHECK(!Asks(order));
        _me.Do([&] { reader.ServerEvictBadge(); });
        _crew.Run(0.5);
    }
    // Digs a cave beside something in the egg, where there is the most room.
    Vector3 Uncover(const std::string& kind) {
        Vector3 aside, place = _me.Do([&] {
            auto& egg = *GameObject::Find<TerrainDepositManager>();
            const Deposit& deposit = *std::ranges::min_element(egg.Deposits(), {}, [&](const Deposit& each) {
                return std::pair(egg.KindOf(each).name != kind, Abs(each.localPosition.y));
            });
            aside = Cross(Vector3{0.01f, 1, 0}, deposit.localPosition).Normalized();
            return egg.ToWorld(deposit);
        });
        Dig(place + aside * 1.45f - Vector3::Up() * 0.5f);
        return place;
    }
    // With a floor to stand on
    void Dig(Vector3 cave) {
        _cave = cave;
        _me.Do([&] {
            if (_floor) Destroy(*_floor); // it may reach into this cave
            auto& flesh = *GameObject::Find<EggTerrainSync>();
            Vector3 place = flesh.transform.ToLocalPoint(cave);
            flesh.ServerCarve({{CarvePrimitiveType::Capsule, place, {}, {1.4f, 3.4f, 0}}}, 1);
            GameObject& floor = GameObject::Create("floor");
            floor.transform.SetPosition(cave - Vector3::Up() * 1.2f);
            floor.Add<BoxCollider>().SetBox({}, {3, 0.2f, 3});
            _floor = floor;
        });
    }
    void StandInCave(Vector3 lookAt) {
        _me.Stand(_cave - Vector3::Up() * 1.05f, lookAt);
        _crew.Run(0.8);
    }
    void StandAtEgg(Vector3 target) {
        Vector3 outward = target.Flat().Normalized();
        _me.Stand(Vector3{target.x, -1.5f, target.z} + outward * 1.6f, target);
        _crew.Run(0.8);
    }
    // With whatever is in the player's hand
    template <class Condition>
    void Strike(Condition isDone, double seconds) {
        _me.HoldButton();
        Wait(isDone, seconds);
        _me.HoldButton("leftButton", false);
        _crew.Run(0.5);
    }
    void Strike(double seconds) {
        Strike([] { return false; }, seconds);
    }

    PlayerCrew _crew{1};
    PlayingMember& _me = _crew.Host();
    Vector3 _hole; // in the egg's shell
    Vector3 _cave; // in its flesh
    Ref<GameObject> _floor;
};
}

TEST_CASE("the work orders lead a newcomer from the first strike to the yolk, and to the end" *
          doctest::test_suite("orders")) {
    Apprentice newcomer;
    newcomer.Peel();
    newcomer.Sell();
    newcomer.Build();
    newcomer.Scan();
    newcomer.Shred();
    newcomer.SellMore();
    newcomer.Upgrade();
    newcomer.SellToShredder();
    newcomer.BuildHigher();
    newcomer.SellToShredder();
    newcomer.SeeBreakRoom();
    newcomer.SellToShredder();
    newcomer.ShredGrub();
    newcomer.SellToShredder();
    newcomer.SellToShredder();
    newcomer.BuyRobot();
    newcomer.SellToShredder();
    newcomer.SellToShredder();
    newcomer.Burst();
    newcomer.SellToShredder();
    newcomer.Breach();
    newcomer.FindYolk();
    newcomer.CatchChicken();
    newcomer.LetItGo();
    CHECK(newcomer.Unsaid() == "");
    const std::string badLuck = "OWN_GOAL "; // a dropped stick can go off
    if (size_t at = newcomer.earned.find(badLuck); at != std::string::npos)
        newcomer.earned.erase(at, badLuck.size());
    CHECK(newcomer.earned == "FIRST_VAZIR AUTOMATION ARTERY_SACK BREACH YOLKED FREE_RANGE ");
}
