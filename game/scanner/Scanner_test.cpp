// A crew at the scanner. EGGSHIFT_PICTURES=FOLDER keeps the pictures there.
#include "engine/ui/canvas/UiText.h"
#include "game/computer/testing/Desk.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/player/testing/TakePicture.h"
#include "game/scanner/HandScanner.h"
#include "game/scanner/ResourceScannerApp.h"
#include "game/scanner/ScanRevealManager.h"
#include "game/scanner/ScannerArm.h"
#include "game/scanner/ScannerUpgradeManager.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/tools/testing/AtTheEgg.h"

#include <doctest/doctest.h>
#include <set>

namespace {
// What this member sees revealed, as places in the egg's list.
std::vector<int> Revealed(PlayingMember& member) {
    // The list is built on the member's own world and returned by value, so lists from different
    // members can be compared afterwards.
    return member.Do([] {
        std::vector<int> found;
        const auto& egg = *GameObject::Find<TerrainDepositManager>();
        // Only deposits at full strength count; those partly revealed are left out.
        for (int i = 0; i < int(egg.Deposits().size()); ++i)
            if (egg.RevealStrength01(egg.Deposits()[size_t(i)]) == 1) found.push_back(i);
        return found;
    });
}
ScannerRig& RigOf(PlayingMember& member) {
    // The return type is spelled out to keep a reference; without it the lambda would return the
    // rig by value.
    return member.Do([]() -> ScannerRig& { return *ScannerRig::Instance(); });
}
}

TEST_CASE("a player aims the scanner from its desk, and everybody sees what it finds" *
          doctest::test_suite("scanner")) {
    PlayerCrew crew(1);
    // The guest gets a delayed link that loses packets, so what it shows is checked under worse
    // conditions than the host's.
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.08, .loss = 0.05});
    auto isReady = [](PlayingMember& member) {
        return member.Do([] { return GameObject::Find<TerrainDepositManager>()->IsInitialized(); });
    };
    crew.RunUntil([&] { return guest.InWorld() && isReady(host) && isReady(guest); }, 60);
    ScannerRig &rig = RigOf(host), &shown = RigOf(guest);
    Desk desk(crew, "scanner-station");
    desk.SignIn(guest);
    desk.SitDown(guest);

    // A held button turns it, and it stops soon after.
    ScanAim before = shown.ShownAim();
    desk.PointAt(guest, "Right");
    guest.HoldButton();
    crew.Run(2);
    guest.HoldButton("leftButton", false);
    crew.Run(1.5);
    ScanAim after = shown.ShownAim();
    // Only Right was held, so the aim must have gone well round the egg without any change in
    // height.
    CHECK(before.WayTo(after).x > 40);
    CHECK(before.WayTo(after).y == 0);
    crew.Run(1);
    // A second later the shown aim must still be where it was, which proves that the turning ended
    // and was not merely slow.
    CHECK(shown.ShownAim().WayTo(after).Length() < 0.1f);
    for (PlayingMember* member : {&host, &guest}) {
        // std::ref carries the arm out of the lambda as a reference; returning it plainly would
        // mean a copy.
        auto& arm = member->Do([] { return std::ref(*GameObject::Find<ScannerArm>()); }).get();
        // The target comes from the guest's shown aim for both members, so the check also demands
        // that the host's arm points where the guest sees it point, within one degree.
        Vector3 target = arm.EggToWorld().Point(arm.Egg().GetOuterPoint(after.Direction()));
        CHECK(target.y < 1.8f); // at first it looks where players can reach from the pit's floor
        CHECK(member->Do([&] { return Angle(arm.Beam().direction, target - arm.Beam().origin); }) < 1);
    }

    // Three scans, then it must cool down: counted from the first.
    CHECK(Revealed(guest).empty());
    desk.Click(guest, "Scan");
    TakePicture(crew, guest, "scan-flash");
    crew.Run(2);
    std::vector<int> found = Revealed(guest);
    CHECK(Revealed(host) == found);
    CHECK(guest.Do([&] {
        const auto& egg = *GameObject::Find<TerrainDepositManager>();
        return std::ranges::all_of(found, [&](int i) {
            auto type = egg.KindOf(egg.Deposits()[size_t(i)]).resourceType;
            // Nothing has been bought yet, so just the kinds of the lowest sensitivity may turn
            // up.
            return type == ResourceType::EggCalcifiedNodule || type == ResourceType::EggArterySack;
        });
    }));
    TakePicture(crew, guest, "scanned");
    // With the scan above this makes four clicks on three charges, so the last one finds none
    // left.
    for (int times = 0; times < 3; ++times) desk.Click(guest, "Scan");
    CHECK(rig.Charges() == 0);
    TakePicture(crew, guest, "cools-down");
    PlayingMember& late = crew.Join();
    crew.RunUntil([&] { return late.InWorld() && isReady(late); }, 30);
    crew.Run(2);
    // This player joined after the scans and must still receive what they revealed. The aim has
    // not moved since the first scan, so the later ones add nothing to the list.
    CHECK(Revealed(late) == found);

    // Upgrades take effect at once, even on a running cooldown.
    CHECK(guest.Do([&] { return shown.CooldownLeft(); }) > 40);
    host.Do([&] {
        auto& upgrades = *ScannerUpgradeManager::Instance();
        // Four rounds suit the tracks with four steps. By default sensitivity has three, and its
        // fourth ServerBuy just returns false.
        for (int level = 0; level < 4; ++level)
            for (auto each : {ScannerUpgrade::Depth, ScannerUpgrade::Spread, ScannerUpgrade::Cooldown,
                              ScannerUpgrade::Sensitivity})
                upgrades.ServerBuy(each);
    });
    // By the default values the cooldown falls from 60 seconds to 5. More than 40 were left a
    // moment ago, so 5.5 are enough only if the running cooldown was shortened too.
    crew.Run(5.5);
    CHECK(rig.Charges() == 3);
    desk.Click(guest, "Scan");
    crew.Run(2);
    CHECK(Revealed(guest).size() > found.size() * 2);
    TakePicture(crew, guest, "deeper");
    host.Stand({0, 0, -13}, {0, 6, 0});
    crew.Run(1);
    TakePicture(crew, host, "hall");
    TakePicture(crew, host, "arm", {9, 5, 13}, {2, 7, 0});
    // The deposits on show were revealed under a longer duration. Scanning them again must give
    // them the new 3 seconds, so that after 7 none is left at full strength.
    host.Do([] { ScanRevealManager::Instance()->SetRevealDuration(3); });
    desk.Click(guest, "Scan"); // the same ones count again
    CHECK(!Revealed(guest).empty());
    crew.Run(7);
    CHECK(Revealed(guest).empty());

    // When an order asks for scans, the same deposits count for it, once. They may be all it takes. Scanning them again
    // only brings the advice to turn the scanner.
    auto progress = [&] {
        // Pairs compare by their first member, then by the second. With the step index in front,
        // finishing a step still counts as progress though its own count starts over: (3, 2) is
        // less than (4, 0).
        return host.Do([] {
            const DailyTaskManager& orders = *DailyTaskManager::Instance();
            return std::pair(orders.StepIndex(), orders.Progress());
        });
    };
    auto scansCounted = [&] {
        desk.Click(guest, "Scan");
        crew.Run(0.5);
        return progress();
    };
    host.Do([] {
        // Completes steps until the current one asks for scans, so the test does not depend on
        // where that step stands in the orders.
        while (!DailyTaskManager::AsksFor(WorkOrderVerb::ScanDeposits))
            DailyTaskManager::Instance()->ServerCompleteStep();
    });
    auto isToldToTurn = [&] {
        return guest.Do([&] {
            return desk.On<ResourceScannerApp>(guest)
                ->transform.FindChild("Body/Picture/NothingNew")
                ->gameObject.IsActive();
        });
    };
    // The two are initialised from left to right, so none is read before the scan that counted
    // makes.
    auto none = progress(), counted = scansCounted();
    CHECK(counted > none);
    CHECK_FALSE(isToldToTurn());
    // The aim is unchanged, so this scan meets the same deposits: progress must stay equal and the
    // advice must appear.
    CHECK(scansCounted() == counted);
    CHECK(isToldToTurn());
    TakePicture(crew, guest, "nothing-new");
    // A turn makes the advice out of date, so it has to go away without another scan.
    desk.Click(guest, "Left");
    crew.Run(0.5);
    CHECK_FALSE(isToldToTurn());
}

TEST_CASE("with all upgrades the scanner finds every kind, and leaves out what is switched off" *
          doctest::test_suite("scanner")) {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.AwaitWorlds();
    Desk desk(crew, "scanner-station");
    desk.SignIn(host);
    desk.SitDown(host);
    host.Do([] {
        auto& upgrades = *ScannerUpgradeManager::Instance();
        for (auto each : {ScannerUpgrade::Depth, ScannerUpgrade::Spread, ScannerUpgrade::Sensitivity})
            while (upgrades.ServerBuy(each)) {
            }
    });
    crew.Run(1);
    auto kinds = [&] {
        crew.Run(2);
        std::vector<int> found = Revealed(host);
        return host.Do([&] {
            const auto& egg = *GameObject::Find<TerrainDepositManager>();
            std::set<ResourceType> types;
            for (int i : found) types.insert(egg.KindOf(egg.Deposits()[size_t(i)]).resourceType);
            return types;
        });
    };
    // All kinds are unlocked by now, and these clicks switch off four of them, so the crystal
    // alone may remain. A mask that ignored the buttons would show up here as extra kinds.
    for (const char* type : {"Nodule", "Membrane", "Sac", "Sack"}) desk.Click(host, type);
    crew.Run(1);
    desk.Click(host, "Scan");
    CHECK(kinds() == std::set{ResourceType::EggChalaziteCrystal});

    ScannerRig& rig = RigOf(host);
    // 12 directions at 3 latitudes make 36 scans. They go straight to the reveal manager, past the
    // desk and the charges, and pass the full unlocked mask, so the kinds switched off above are
    // found as well.
    host.Do([&] { // all round the egg
        for (float azimuth = 0; azimuth < 360; azimuth += 30)
            for (float latitude : {rig.MinLatitude(), 0.5f, rig.MaxLatitude()})
                ScanRevealManager::Instance()->ServerScan(
                    ScanAim{azimuth, latitude}.Direction(), rig.ConeRadiusDeg(), rig.ScanDepthFrac(),
                    ScannerUpgradeManager::Instance()->UnlockedTypeMask());
    });
    CHECK(kinds() == std::set{ResourceType::EggCalcifiedNodule, ResourceType::EggChalaziteCrystal,
                              ResourceType::EggMembrane, ResourceType::EggContainmentSac,
                              ResourceType::EggArterySack});
}

TEST_CASE("each level of depth and of sensitivity finds more" * doctest::test_suite("scanner")) {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.AwaitWorlds();
    ScannerRig& rig = RigOf(host);
    // 8 directions at 3 latitudes make 24 scans with the rig's present cone and depth, so a
    // purchase shows in the next count. The mask is asked for anew at each scan for the same
    // reason.
    auto scan = [&] { // all round the egg
        host.Do([&] {
            for (float azimuth = 0; azimuth < 360; azimuth += 45)
                for (float latitude : {rig.MinLatitude(), 0.5f, rig.MaxLatitude()})
                    ScanRevealManager::Instance()->ServerScan(
                        ScanAim{azimuth, latitude}.Direction(), rig.ConeRadiusDeg(), rig.ScanDepthFrac(),
                        ScannerUpgradeManager::Instance()->UnlockedTypeMask());
        });
        crew.Run(2);
        return Revealed(host).size();
    };
    size_t found = scan();
    CHECK(found > 0);
    // Sensitivity goes first, so the depth levels are then tried with every tier unlocked. Each
    // single purchase must raise the count, not just the whole track.
    for (auto upgrade : {ScannerUpgrade::Sensitivity, ScannerUpgrade::Depth})
        while (host.Do([&] { return ScannerUpgradeManager::Instance()->ServerBuy(upgrade); })) {
            // scan() runs first; then exchange stores its count in found and returns the old one,
            // which becomes before.
            size_t before = std::exchange(found, scan());
            CAPTURE(int(upgrade));
            CAPTURE(before);
            CHECK(found > before);
        }
}

TEST_CASE("the hand scanner reads what is ahead, for its holder and those beside them" *
          doctest::test_suite("scanner")) {
    AtTheEgg<HandScanner> at("HandScanner");
    OpenTheEgg(at.crew, at.host);
    at.worker.HoldButton();
    at.crew.Run(1);
    // Collects the texts from the member's own copy of the scanner, so holder and bystander can be
    // compared line by line.
    auto readout = [&](PlayingMember& member) {
        return member.Do([&] {
            std::vector<std::string> lines;
            for (UiText* text : GameObject::Find<HandScanner>()->gameObject.GetAllInChildren<UiText>())
                lines.push_back(text->text);
            return lines;
        });
    };
    std::vector<std::string> lines = readout(at.worker);
    // REQUIRE ends the test here if it fails, as the next line reads lines[0].
    REQUIRE(lines.size() >= 2);
    CHECK(lines[0] == "Tissue");
    CHECK(readout(at.host) == lines);
    TakePicture(at.crew, at.worker, "hand-scanner");
    at.worker.LookAt({30, 9, -30});
    at.crew.Run(1);
    // Comparing the whole list also proves that no line of the earlier reading is left.
    CHECK(readout(at.worker) == std::vector<std::string>{"Nothing but air"});
    at.worker.HoldButton("leftButton", false);
    at.crew.Run(0.5);
    CHECK(readout(at.worker).empty());
    CHECK(readout(at.host).empty());

    at.worker.HoldButton();
    at.crew.Run(0.5);
    // The button is still held, so the scanner vanishes in the middle of its work. The checks
    // below want neither member to have logged anything that names it.
    at.host.Do([] { Destroy(GameObject::Find<HandScanner>()->gameObject); }); // while it scans
    at.crew.Run(0.5);
    CHECK(!at.worker.Logged("HandScanner"));
    CHECK(!at.host.Logged("HandScanner"));
}
