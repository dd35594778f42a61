// What happens to things in progress when a saved world replaces the running one.
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiImage.h"
#include "game/arcade/cabinet/ArcadeCabinet.h"
#include "game/arcade/cabinet/ArcadeJoystickStation.h"
#include "game/arcade/games/ArcadeButtonMashGame.h"
#include "game/arcade/prizes/PrizeWheel.h"
#include "game/arcade/prizes/SlotMachine.h"
#include "game/creatures/Grub.h"
#include "game/creatures/chicken/CoopOven.h"
#include "game/economy/FinanceManager.h"
#include "game/facility/BadgeReader.h"
#include "game/facility/Lever.h"
#include "game/fleet/garage/GarageTerminal.h"
#include "game/machines/BalanceTransferMachine.h"
#include "game/machines/DepositMachine.h"
#include "game/machines/ShreddingMachine.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/save/testing/KeptWorld.h"
#include "game/shop/CoatWardrobeManager.h"
#include "game/shop/ToolboxRefillMachine.h"
#include "game/shop/Wardrobe.h"

#include <doctest/doctest.h>

namespace {
template <class T>
T& Find() {
    return *GameObject::Find<T>();
}

// With the host's badge, all on the host.
template <class Machine>
void Spin(Player& host) {
    GameObject& machine = Find<Machine>().gameObject;
    machine.GetInChildren<BadgeReader>()->ServerInsertBadge(host, 0);
    machine.GetInChildren<Lever>()->OnPulled.Raise();
}
template <class Machine>
void Feed(Player& host, const char* thing, Vector3 intake) {
    Machine& machine = Find<Machine>();
    machine.gameObject.template GetInChildren<BadgeReader>()->ServerInsertBadge(host, 0);
    NetworkServer::Spawn(
        Instantiate(*Assets::LoadTemplate(thing), machine.transform.ToWorldPoint(intake), {}));
}

struct {
    std::string name;
    void (*use)(Player& host);
    bool (*isBusy)();
} s_machines[] = {
    {"the deposit machine",
     [](Player& host) {
         Feed<DepositMachine>(host, "Prefabs/Tools/Bucket", {1.7f, 0.75f, 0.62f});
     },
     [] { return !Find<DepositMachine>().IsIdle(); }},
    {"the shredder",
     [](Player& host) {
         Feed<ShreddingMachine>(host, "Prefabs/Tools/Shovel", {0.1f, 1.1f, 1});
     },
     [] { return !Find<ShreddingMachine>().IsIdle(); }},
    {"the refill machine", [](Player&) { Find<ToolboxRefillMachine>().ServerStartRefill(1000); },
     [] { return Find<ToolboxRefillMachine>().IsRunning(); }},
    {"the prize wheel", &Spin<PrizeWheel>, [] { return Find<PrizeWheel>().IsSpinning(); }},
    {"the slot machine", &Spin<SlotMachine>, [] { return Find<SlotMachine>().IsSpinning(); }},
};
}

TEST_CASE("machines that were running when a world is loaded pay nothing, and can be used at once" *
          doctest::test_suite("reload")) {
    KeptFiles files;
    PlayerCrew crew(2);
    PlayingMember& host = crew.Host();
    crew.AwaitWorlds();
    host.Do([&] { FinanceManager::Credit(host.Player()->steamId, 98000, "", "Reason_Deposit_Payout"); });
    REQUIRE(Save(crew));
    auto balances = [&] {
        return std::pair(host.Player()->balanceCents.Get(), crew[1].Player()->balanceCents.Get());
    };
    auto useAll = [&] {
        for (auto& machine : s_machines) {
            host.Do([&] { machine.use(*host.Body()); });
            crew.Run(0.5);
        }
        for (auto& machine : s_machines) CHECK_MESSAGE(host.Do(machine.isBusy), machine.name);
    };
    auto reload = [&] {
        host.Do([] { SaveManager::Instance()->LoadCheckpoint(); });
        crew.Run(0.5);
        for (auto& machine : s_machines) CHECK_FALSE_MESSAGE(host.Do(machine.isBusy), std::string(machine.name));
        crew.RunUntil([&] { return !host.Do(&SaveManager::LoadInProgress); }, 60);
    };
    useAll();
    reload();
    crew.Run(12);
    CHECK(balances() == std::pair(100000, 2000));
    useAll();

    // Money being transferred between badges, and a game that was paid for. The badges are still inserted afterwards.
    auto& game = host.Do([]() -> ArcadeButtonMashGame& { return Find<ArcadeButtonMashGame>(); });
    auto& stand = *game.gameObject.Get<ArcadeCabinet>()->leftStation;
    reload();
    host.Do([&] {
        auto readers = Find<BalanceTransferMachine>().gameObject.GetAllInChildren<BadgeReader>();
        for (int i : {0, 1}) readers[size_t(i)]->ServerInsertBadge(*host.Body(i), 0);
        stand.Reader()->ServerInsertBadge(*host.Body(), 0);
    });
    crew.Run(1);
    host.Do([&] { stand.RequestEnter(*host.Body()); });
    crew.Run(1);
    for (int press : {1, 2}) {
        CAPTURE(press);
        host.Hold(Key::Space), crew.Run(0.1);
        host.Release(Key::Space), crew.Run(0.1);
    }
    crew.Run(4);
    CHECK(game.GetState() != ArcadeGameBase::State::Idle);
    CHECK(host.Player()->balanceCents < 100000);
    reload();
    CHECK(game.GetState() == ArcadeGameBase::State::Idle);
    crew.Run(25);
    CHECK(balances() == std::pair(100000, 2000));
    crew.Run(10);
    CHECK(balances() == std::pair(0, 102000)); // transferred again
}

TEST_CASE("nothing is left of the world that another one replaces, and the last scene is never replaced") {
    KeptFiles files;
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.BeginShift();
    auto reload = [&] {
        host.Do([] { SaveManager::Instance()->LoadCheckpoint(); });
        crew.RunUntil([&] { return !host.Do(&SaveManager::LoadInProgress); }, 60);
        crew.Run(1);
    };
    auto& wardrobe = host.Do([]() -> Wardrobe& { return Find<Wardrobe>(); });
    host.Do([&] { CHECK(CoatWardrobeManager::Instance()->ServerBuy(host.Player()->steamId, 4)); });
    CHECK_FALSE(host.Do([&] { return wardrobe.ShowsWorn(); })); // but the new one
    REQUIRE(Save(crew));

    const UiImage& bar = host.Do([]() -> UiImage& {
        GameObject& terminal = *GameObject::FindById("depot-terminal");
        terminal.Get<GarageTerminal>()->ServerForceUnlock();
        for (UiImage* image : terminal.GetAllInChildren<UiImage>())
            if (image->gameObject.name == "Bar") return *image;
        throw std::runtime_error("no bar");
    });
    host.Do([] { NetworkServer::Spawn(Instantiate(*Assets::LoadTemplate("Prefabs/Deposits/Grub"))); });
    crew.Run(1);
    CHECK(bar.fillAmount == 1);
    reload();
    CHECK(bar.fillAmount == 0);
    CHECK(host.Do([] { return GameObject::FindAll<Grub>().empty(); }));
    CHECK(host.Do([&] { return wardrobe.ShowsWorn(); }));

    host.Do([] { Find<CoopOven>().ServerCook(); });
    crew.Run(1);
    reload();
    CHECK(host.Do([] { return Find<CoopOven>().IsRunning(); }));
}
