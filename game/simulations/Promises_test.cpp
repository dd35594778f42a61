// The game keeps its promises: everything the shop sells can be bought and does what its buyer wants it for, and
// everything in the egg can be dug out and yields what it contains.
#include "engine/audio/AudioSource.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Light.h"
#include "game/computer/testing/Desk.h"
#include "game/deposits/FreedDeposit.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/deposits/TerrainDepositType.h"
#include "game/economy/FinanceManager.h"
#include "game/pickups/ResourcePickup.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/services/testing/Earned.h"
#include "game/shell/EggShellChunk.h"
#include "game/shell/EggShellManager.h"
#include "game/shop/ShopApp.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/terrain/TerrainSpike.h"
#include "game/tools/Pickaxe.h"

#include <doctest/doctest.h>
#include <fmt/ranges.h>

#include <map>
#include <set>

namespace {

// Where something is used, and what changes when it is
enum Place { Nowhere, Hall, Lying, Shell, LooseShell, Cave };
struct Job {
    std::string good;
    Place place = Nowhere;
    std::string (*measure)(HeldItem&) = nullptr;
    const char* button = "leftButton"; // or the key E
    double seconds = 8;
};

class Visitor {
public:
    Visitor() {
        _crew.frameSeconds = 0.04;
        _crew.BeginShift();
        HearEarned(_me, earned);
        _crew.Run(1);
    }

    std::string earned; // achievements

protected:
    std::set<HeldItem*> Items() {
        std::vector<HeldItem*> all = _me.Do([] { return GameObject::FindAll<HeldItem>(true); });
        return {all.begin(), all.end()};
    }
    HeldItem* Held() {
        return _me.Do([&] { return _me.Body()->GetItemHolder()->CurrentItem(); });
    }
    void Hold(HeldItem* item) { // null: nothing
        _me.Do([&] {
            auto& hands = *_me.Body()->gameObject.Get<NetworkItemSync>();
            if (HeldItem* held = hands.ServerHeldItem()) hands.ServerTakeItem(held);
            if (item) hands.ServerGiveItem(item);
        });
        _crew.Run(0.5);
    }
    // In the egg, with a floor, and puts the player there
    void DigCave(Vector3 middle, Vector3 lookAt) {
        _me.Do([&] {
            auto& flesh = *GameObject::Find<EggTerrainSync>();
            flesh.ServerCarve(
                {{CarvePrimitiveType::Capsule, flesh.transform.ToLocalPoint(middle), {}, {1.4f, 3.4f, 0}}},
                1);
            GameObject* floor = GameObject::FindByName("cave floor");
            if (!floor) floor = &GameObject::Create("cave floor");
            floor->transform.SetPosition(middle - Vector3::Up() * 1.2f);
            if (!floor->Get<BoxCollider>()) floor->Add<BoxCollider>().SetBox({}, {4.5f, 0.2f, 4.5f});
        });
        _me.Stand(middle - Vector3::Up() * 1.05f, lookAt);
        _crew.Run(0.8);
    }

    PlayerCrew _crew{1};
    PlayingMember& _me = _crew.Host();
};

class Customer : public Visitor {
public:
    // One of each, on one bill
    void BuyAll() {
        _me.Do([&] {
            ShopApp::ServerDebugUnlockAllCatalogs();
            FinanceManager::Credit(_me.Player()->steamId, 500000, "", "Reason_Deposit_Payout");
        });
        Desk desk(_crew, "item-shop");
        desk.SignIn(_me);
        desk.SitDown(_me);
        std::set<HeldItem*> before = Items();
        _me.Do([&] {
            ShopApp& shop = *desk.On<ShopApp>(_me);
            int slot = 0;
            for (const char* catalog : {"Tools", "Supplies", "Scaffolding", "Special"})
                for (const auto& good :
                     Assets::Load<ShopCatalog>(std::string("Shop Catalogs/") + catalog)->items) {
                    if (!_bought.contains(good->name)) shop.Send<&ShopApp::CmdAddToCart>(slot);
                    _bought[good->name] = nullptr;
                    ++slot;
                }
            shop.Send<&ShopApp::CmdNavigate>(ShopApp::Screen::Cart);
        });
        _crew.Run(0.5);
        desk.Click(_me, "Pay");
        _crew.Run(2.0 * double(_bought.size()) + 5);
        desk.StandUp(_me);
        for (HeldItem* item : Items())
            if (!before.contains(item))
                for (auto& [name, bought] : _bought)
                    if (item->gameObject.Template() ==
                        _me.Do([&] { return Assets::Load<ShopItemData>("Shop Items/" + name); })
                            ->spawnPrefab.Get())
                        bought = item;
    }
    const std::map<std::string, HeldItem*>& Bought() const { return _bought; }

    // Whether something has changed once the item has been used
    bool DoesItsJob(const Job& job) {
        HeldItem* item = _bought.at(job.good);
        REQUIRE(item);
        CAPTURE(job.good);
        GoTo(job.place, *item);
        auto state = [&] { return _me.Do([&] { return job.measure(*item); }); };
        std::string before = state();
        if (job.button == std::string("E"))
            _me.Tap(Key::E);
        else
            _me.HoldButton(job.button);
        bool isDone = false;
        for (double end = _crew.Now() + job.seconds; _crew.Now() < end && !isDone; isDone = state() != before)
            _crew.Frame();
        _me.HoldButton(job.button == std::string("E") ? "leftButton" : job.button, false);
        _crew.Run(0.3);
        return isDone;
    }

private:
    void GoTo(Place place, HeldItem& item) {
        Vector3 hall(0, 0.05f, -14);
        if (place == Lying) {
            _me.Do([&] { item.transform.SetPosition(hall); });
            _me.Stand(hall - Vector3(0, 0, 1.1f), hall);
            return _crew.Run(1);
        }
        if (place == LooseShell && _me.Do(&Loose).empty()) {
            GoTo(Shell, *_bought.at("Pickaxe"));
            _me.HoldButton();
            _crew.RunUntil([&] { return !_me.Do(&Loose).empty(); }, 60);
            _me.HoldButton("leftButton", false);
        }
        Hold(&item);
        if (place == Shell)
            StandAtEgg(_me.Do([] {
                RaycastHit hit;
                Physics::Raycast({0, 0.8f, -9}, {0, 0, 1}, hit, 9);
                return hit.point;
            }));
        if (place == LooseShell)
            StandAtEgg(_me.Do([] {
                return GameObject::Find<EggShellManager>()->PeelableChunk(Loose()[0])->WorldCenter();
            }));
        if (place == Cave) {
            DigCave({0, 4, -4}, {3, 3.8f, -4});
            _me.Do([] { // no tool works on everything that may be buried there
                for (FreedDeposit* deposit : GameObject::FindAll<FreedDeposit>())
                    Destroy(deposit->gameObject);
            });
        }
        if (place == Hall) _me.Stand(hall, {0, 1, -10});
        _crew.Run(0.8);
    }
    static std::vector<int> Loose() {
        std::vector<int> ids;
        GameObject::Find<EggShellManager>()->CollectPeelableChunkIds(ids);
        return ids;
    }
    void StandAtEgg(Vector3 target) {
        Vector3 outward = target.Flat().Normalized();
        _me.Stand(Vector3{target.x, -1.5f, target.z} + outward * 1.4f, target);
    }

    std::map<std::string, HeldItem*> _bought; // by their names in the shop
};

template <class... Values>
std::string Text(const Values&... values) {
    return (fmt::format("{} ", values) + ...);
}
std::string ShellHits(HeldItem&) { return Text(GameObject::Find<EggShellManager>()->OperationCount()); }
std::string Digs(HeldItem&) { return Text(GameObject::Find<EggTerrain>()->OperationCount()); }
std::string Lights(HeldItem& item) {
    auto lights = item.gameObject.GetAllInChildren<Light>(true);
    return Text(std::ranges::count_if(lights, [](const Light* light) { return light->IsActive(); }));
}
std::string Sounds(HeldItem& item) {
    auto sources = GameObject::FindAll<AudioSource>();
    return Text(std::ranges::count_if(sources, [&](const AudioSource* source) {
        return source->IsPlaying() && source->transform.IsUnder(item.transform);
    }));
}

const Job Jobs[] = {
    {"Pickaxe", Shell, &ShellHits},
    {"Maddock", Shell, &ShellHits},
    {"Jackhammer", Shell, &ShellHits},
    {"Chisel", LooseShell, &ShellHits},
    {"Shovel", Cave, &Digs},
    {"Chainsaw", Cave, &Digs},
    {"ShoringSpike", Cave,
     [](HeldItem& item) { return Text(static_cast<TerrainSpike&>(item).IsEmbedded()); }},
    {"TerrainScanner", Cave, &Lights},
    {"Lantern", Hall, &Lights},
    {"Radio", Hall, &Sounds, "rightButton"},
    {"Satchel", Lying, [](HeldItem&) { return Text(Player::Local()->GetItemHolder()->UnlockedSlots()); },
     "E"},
    // Other tests use these: the toolbox, the hammer, dynamite and its lighter, and the bucket (WorkOrders_test.cpp);
    // the wrench (Robots_test.cpp); and the megaphone (Carried_test.cpp).
    {"Toolbox"},
    {"Hammer"},
    {"Dynamite"},
    {"Blowtorch"},
    {"Bucket"},
    {"Wrench"},
    {"Megaphone"}};

// What players get when they dig it out and take it, or strike it with a pickaxe
struct Find {
    std::string kind;
    std::vector<std::string> mayGive;
    bool byStrikes = false;
};
const Find Finds[] = {
    {"Nodule", {"Nodule"}},
    {"Crystal", {"Crystal"}},
    {"Membrane", {"Membrane"}},
    {"Bone", {"Bone"}},
    {"Geode", {"EggGold"}, true},
    {"ArterySack", {"Crystal", "Membrane", "Bone", "Pickaxe", "Hammer", "ShoringSpike"}, true},
    {"BuriedTool", {"Shovel", "Pickaxe", "Hammer", "Maddock"}},
    {"ItemCache", {"ShoringSpike"}},
    {"Grub", {"Grub"}}};

class Miner : public Visitor {
public:
    std::vector<std::string> Kinds() {
        return _me.Do([] {
            std::vector<std::string> kinds;
            for (const auto& kind : GameObject::Find<TerrainDepositManager>()->depositTypes)
                kinds.push_back(kind->name);
            return kinds;
        });
    }

    // Digs one out from the side, and returns the names of everything new there or in the player's hands.
    std::set<std::string> DigOut(const Find& find) {
        Vector3 place = PlaceOf(find.kind);
        std::vector<Ref<GameObject>> before = Things(place);
        Uncover(place);
        if (find.byStrikes) before = Things(place);
        HeldItem& pickaxe = *_me.Do([] { return GameObject::Find<Pickaxe>(); });
        if (find.byStrikes) Hold(&pickaxe);
        Ref<HeldItem> deposit = FindOne(find.kind, place);
        for (int tries = 0; tries < 12 && deposit && deposit != Held(); ++tries) {
            _me.Do([&] {
                if (Distance(deposit->transform.Position(), place) > 1.8f) // it has rolled away
                    deposit->ServerRecoverTo(place, {});
            });
            _crew.Run(0.7); // it falls to the floor
            _me.LookAt(deposit->transform.Position());
            _crew.Run(0.3);
            if (!find.byStrikes) _me.Tap(Key::E);
            _me.HoldButton("leftButton", find.byStrikes);
            _crew.Run(find.byStrikes ? 2.5 : 0.5);
            _me.HoldButton("leftButton", false);
        }
        std::set<std::string> got;
        for (const Ref<GameObject>& thing : Things(place))
            if (std::ranges::find(before, thing) == before.end() && thing != &pickaxe.gameObject)
                got.insert(NameOf(*thing));
        Hold(nullptr);
        _me.Do([&] { pickaxe.transform.SetPosition({0, 1, -15}); });
        return got;
    }

private:
    // Of one that no earlier cave has touched
    Vector3 PlaceOf(const std::string& kind) {
        Vector3 best;
        float farthest = -1;
        _me.Do([&] {
            auto& egg = *GameObject::Find<TerrainDepositManager>();
            for (const Deposit& each : egg.Deposits()) {
                if (egg.KindOf(each).name != kind) continue;
                float away = Physics::Anywhere;
                for (Vector3 cave : _caves) away = Min(away, Distance(cave, egg.ToWorld(each)));
                if (away > farthest) farthest = away, best = egg.ToWorld(each);
            }
        });
        _caves.push_back(best);
        return best;
    }
    void Uncover(Vector3 place) {
        auto& flesh = *_me.Do([] { return GameObject::Find<EggTerrainSync>(); });
        Vector3 local = flesh.transform.ToLocalPoint(place),
                aside = Cross(Vector3{0.01f, 1, 0}, local).Normalized();
        DigCave(place + aside * 1.45f - Vector3::Up() * 0.5f, place);
        _me.Do([&] { flesh.ServerCarve({CarvePrimitive::Sphere(local, 0.6f)}, 1); });
        _crew.Run(1.5);
    }
    HeldItem* FindOne(const std::string& kind, Vector3 place) {
        for (const Ref<GameObject>& thing : Things(place))
            if (thing->name == kind) return _me.Do([&] { return thing->Get<HeldItem>(); });
        return nullptr;
    }
    std::string NameOf(GameObject& thing) {
        auto* piece = _me.Do([&] { return thing.Get<ResourcePickup>(); });
        return piece ? TypeOf<ResourceType>().Names()[size_t(piece->Type)] : thing.name;
    }
    // What is lying around there or is in the player's hands, and no longer in the flesh
    std::vector<Ref<GameObject>> Things(Vector3 place) {
        return _me.Do([&] {
            std::vector<Ref<GameObject>> things;
            for (HeldItem* item : GameObject::FindAll<HeldItem>()) {
                auto* deposit = dynamic_cast<FreedDeposit*>(item);
                if (Distance(item->transform.Position(), place) < 3 && !(deposit && deposit->IsDormant()))
                    things.emplace_back(item->gameObject);
            }
            for (ResourcePickup* piece : GameObject::FindAll<ResourcePickup>())
                if (Distance(piece->transform.Position(), place) < 3) things.emplace_back(piece->gameObject);
            return things;
        });
    }

    std::vector<Vector3> _caves;
};
}

TEST_CASE("everything the shop sells falls out of its hatch, and does its job" *
          doctest::test_suite("promises")) {
    Customer customer;
    customer.BuyAll();
    for (auto& [name, item] : customer.Bought()) {
        INFO(name);
        CHECK(item);
        CHECK_MESSAGE(std::ranges::count(Jobs, name, &Job::good) == 1, "it needs its line in Jobs, above");
    }
    for (const Job& job : Jobs)
        if (job.measure) CHECK_MESSAGE(customer.DoesItsJob(job), job.good);
}

TEST_CASE("everything in the egg can be dug out, and yields what it contains" *
          doctest::test_suite("promises")) {
    Miner miner;
    for (const std::string& kind : miner.Kinds())
        CHECK_MESSAGE(std::ranges::count(Finds, kind, &Find::kind) == 1, kind, " needs its line in Finds");
    for (const Find& find : Finds) {
        std::string got;
        auto isGiven = [&](const std::string& name) { return got.find(name) != got.npos; };
        for (int tries = 0; tries < 3 && std::ranges::none_of(find.mayGive, isGiven); ++tries)
            got = fmt::format("{}", fmt::join(miner.DigOut(find), ", ")); // one can be behind others
        CAPTURE(find.kind);
        CAPTURE(got);
        CHECK(std::ranges::any_of(find.mayGive, isGiven));
    }
    CHECK(miner.earned.find("STRUCK_GOLD") != miner.earned.npos);
}
