// Whatever the shop sells can be bought, falls out of its hatch, and does what its buyer wants it for.
#include "engine/audio/AudioSource.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Light.h"
#include "game/computer/testing/Desk.h"
#include "game/economy/FinanceManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/shell/EggShellChunk.h"
#include "game/shell/EggShellManager.h"
#include "game/shop/ShopApp.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/terrain/TerrainSpike.h"

#include <doctest/doctest.h>

#include <map>
#include <set>

namespace {

// Where something is used, and what is different then.
enum Place { Nowhere, Hall, Lying, Shell, LooseShell, Cave };
struct Job {
    std::string good;
    Place place = Nowhere;
    std::string (*measure)(HeldItem&) = nullptr;
    const char* button = "leftButton"; // or the key E
    double seconds = 8;
};

class Customer {
public:
    Customer() {
        _crew.frameSeconds = 0.04;
        _crew.RunUntil([&] { return _me.HasWorld(); }, 60);
        _me.BeginShift();
        _crew.Run(1);
    }

    // One of each, with one bill.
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

    // Whether something is different once it has been used.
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
        Hold(item);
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
            _me.Do(&DigCave);
            _me.Stand(CavePlace - Vector3(0, 1.05f, 0), CavePlace + Vector3(3, -0.2f, 0));
        }
        if (place == Hall) _me.Stand(hall, {0, 1, -10});
        _crew.Run(0.8);
    }
    static std::vector<int> Loose() {
        std::vector<int> ids;
        GameObject::Find<EggShellManager>()->CollectPeelableChunkIds(ids);
        return ids;
    }
    static constexpr Vector3 CavePlace{0, 4, -4}; // in the flesh, with a floor
    static void DigCave() {
        if (GameObject::FindByName("cave floor")) return;
        auto& flesh = *GameObject::Find<EggTerrainSync>();
        flesh.ServerCarve(
            {{CarvePrimitiveType::Capsule, flesh.transform.ToLocalPoint(CavePlace), {}, {1.4f, 3.4f, 0}}}, 1);
        GameObject& floor = GameObject::Create("cave floor");
        floor.transform.SetPosition(CavePlace - Vector3::Up() * 1.2f);
        floor.Add<BoxCollider>().SetBox({}, {3, 0.2f, 3});
    }
    std::set<HeldItem*> Items() {
        std::vector<HeldItem*> all = _me.Do([] { return GameObject::FindAll<HeldItem>(true); });
        return {all.begin(), all.end()};
    }
    void Hold(HeldItem& item) {
        _me.Do([&] {
            auto& hands = *_me.Body()->gameObject.Get<NetworkItemSync>();
            if (HeldItem* held = hands.ServerHeldItem()) hands.ServerTakeItem(held);
            hands.ServerGiveItem(&item);
        });
        _crew.Run(0.5);
    }
    void StandAtEgg(Vector3 target) {
        Vector3 outward = Vector3{target.x, 0, target.z}.Normalized();
        _me.Stand(Vector3{target.x, -1.5f, target.z} + outward * 1.6f, target);
    }

    PlayerCrew _crew{1};
    PlayingMember& _me = _crew.Host();
    std::map<std::string, HeldItem*> _bought; // by the shop's names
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
    // Others play with these: the toolbox, the hammer, dynamite and its lighter (WorkOrders_test.cpp), the bucket
    // there, too; the wrench (Robots_test.cpp), and the megaphone (Carried_test.cpp).
    {"Toolbox"},
    {"Hammer"},
    {"Dynamite"},
    {"Blowtorch"},
    {"Bucket"},
    {"Wrench"},
    {"Megaphone"}};
}

TEST_CASE("whatever the shop sells falls out of its hatch, and does its job" * doctest::test_suite("goods")) {
    Customer customer;
    customer.BuyAll();
    for (auto& [name, item] : customer.Bought()) {
        INFO(name);
        CHECK(item);
        CHECK(std::ranges::count(Jobs, name, &Job::good) == 1); // what is new on sale needs its line there
    }
    for (const Job& job : Jobs)
        if (job.measure) CHECK_MESSAGE(customer.DoesItsJob(job), job.good);
}
