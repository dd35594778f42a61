/*
 * Plays robots through a simulated crew of a host and a guest, and checks what they learn, how
 * fast they go and how they recharge. Changes are made on the host or by the guest's key presses;
 * the crew then runs for a while, so that they can take effect on both peers before the checks.
 * Each scene builds its own RobotCrew and so starts from a fresh world.
 */
#include "game/fleet/robots/BotLevel.h"

#include "engine/data/Json.h"
#include "game/deposits/FreedDeposit.h"
#include "game/deposits/TerrainDepositType.h"
#include "game/fleet/robots/BotBattery.h"
#include "game/fleet/testing/RobotCrew.h"
#include "game/notices/Tips.h"
#include "game/save/SavePart.h"

#include <doctest/doctest.h>

TEST_CASE("a robot learns from a crystal that a player hands it, and saved worlds remember") {
    RobotCrew at;
    // The same robot on two peers: `level` is the server's copy, and checks on `seen` show that
    // the level also reached the guest.
    auto& level = at.Find<BotLevel>(at.host, "collector-1");
    auto& seen = at.Find<BotLevel>(at.guest, "collector-1");
    Vector3 place = level.transform.Position();
    at.host.Do([&] {
        auto crystal = Assets::Load<TerrainDepositType>("Deposits/Crystal");
        FreedDeposit* item =
            FreedDeposit::ServerSpawnLoose(crystal.get(), place + Vector3{0, 1, -2}, {}, {}, 0);
        at.host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(item);
    });
    at.guest.Stand(place + Vector3{0, 0, -1.4f}, place + Vector3{0, 0.5f, 0});
    at.crew.Run(1);
    at.guest.Tap(Key::E); // it isn't the crew's yet
    at.crew.Run(0.5);
    // CanRaiseLevel refuses an unsold robot, and the refusal must leave the crystal in the guest's
    // hand, since the next try uses the same one.
    CHECK(level.Level() == 1);

    at.Own("pad_collector_1");
    at.crew.Run(0.3);
    at.guest.Tap(Key::E);
    at.crew.Run(0.5);
    // The robot started at level 1, so this crystal is worth three levels.
    CHECK(seen.Level() == 4);
    CHECK(at.guest.Do([&] { return seen.gameObject.Get<CollectorBot>()->GetInfoTitle(); }) == "Collector IV");
    CHECK_FALSE(at.guest.Do([&] { return at.guest.Body()->GetItemHolder()->IsHoldingItem(); }));
    at.crew.RunUntil([&] { return at.guest.Do([] { return Tips::HasSeen("Tip_RobotLearnt"); }); }, 20);
    at.guest.Tap(Key::E); // with empty hands
    at.crew.Run(0.5);
    // CanInteract refuses when there is no current item, so the second press changes nothing.
    CHECK(seen.Level() == 4);

    at.host.Do([&] {
        const SavePart& save = *SavePart::Of(SaveMember::botLevels);
        std::string kept = save.Capture()();
        CHECK(kept.find(R"({"terminalId":"pad_collector_1","level":4})") != std::string::npos);
        // Both robots are moved away from what the restore should give, or the checks below would
        // pass even if it did nothing.
        level.ServerSetLevel(7);
        auto& other = at.Find<BotLevel>(at.host, "drone-1");
        other.ServerSetLevel(3);
        // Three cases in one save: 99 is above the highest level and must be clamped, "gone"
        // belongs to no robot and must be passed over, and drone-1 is left out and must fall back
        // to 1.
        Json json = Json::Parse(
            R"({"bots": [{"terminalId": "pad_collector_1", "level": 99}, {"terminalId": "gone", "level": 2}]})");
        // The checks follow at once, so the restore has to finish within StartRoutine.
        level.StartRoutine(save.Restore(&json, {}));
        CHECK(level.Level() == level.MaxLevel());
        CHECK(other.Level() == 1); // it isn't in any save
    });
    // 4 and 9 need the subtractive pairs, and 0 has no numeral.
    for (auto [value, text] : {std::pair(0, "0"), {4, "IV"}, {9, "IX"}, {10, "X"}})
        CHECK(BotLevel::ToRoman(value) == text);
}

TEST_CASE("a robot that has learnt everything hurries to its work") {
    auto farthest = [](int level) { // how far it gets in a second
        RobotCrew at;
        at.Own("pad_collector_1");
        auto& robot = at.Find<BotLevel>(at.host, "collector-1");
        at.host.Do([&] { robot.ServerSetLevel(level); });
        at.AddBucket({-22.5f, 0.1f, 3});
        at.DropCrystals(2, {-33, 0, 0});
        // Keeps the best of nine one-second stretches, so that starts, turns and stops on the way
        // don't pull the result down.
        float farthest = 0;
        for (int second = 0; second < 9; ++second) {
            Vector3 before = robot.transform.Position();
            at.crew.Run(1);
            farthest = Max(farthest, Distance(robot.transform.Position(), before));
        }
        return farthest;
    };
    // If a new robot gets 2 m in its best second, a fully taught one must get more than 2.6 m.
    CHECK(farthest(10) > farthest(1) * 1.3f);
}

TEST_CASE("a robot that ran flat says so, and charges to full before it works again") {
    RobotCrew at;
    at.Own("pad_collector_1");
    auto& robot = at.Find<CollectorBot>(at.host, "collector-1");
    auto& battery = at.Find<BotBattery>(at.host, "collector-1");
    at.AddBucket({-22.5f, 0.1f, 3});
    at.DropCrystals(1, {-23, 0, 1});
    // Waits until the robot is out with a bucket, so that it runs flat in the middle of a job.
    at.crew.RunUntil([&] { return robot.HasBucket() && !robot.IsCommuting(); }, 20);
    // Shortens the battery's times through its class description: the name finds the field, the
    // offset leads to its place in this battery, and the field's type copies the float there.
    for (auto [name, seconds] : {std::pair("workSeconds", 0.3f), {"chargeSeconds", 3.0f}})
        for (const Type::Field& field : battery.GetClass().Fields())
            if (field.name == std::string_view(name))
                field.type().Copy(reinterpret_cast<char*>(&battery) + field.offset, &seconds);
    at.crew.RunUntil([&] { return battery.Charge01() == 0; }, 5);
    at.crew.RunUntil([&] { return battery.Charge01() > 0.8f; }, 15);
    CHECK(robot.AtPad());
    CHECK_FALSE(robot.HasBucket());
    auto mayWork = [&] { return at.host.Do([&] { return battery.MayWork(); }); };
    // The charge is above 0.8 but the robot must still wait, which tells charging to full from
    // merely charging enough.
    CHECK_FALSE(mayWork());
    at.crew.RunUntil(mayWork, 2);
    CHECK(battery.IsFullyCharged());
    at.crew.RunUntil([&] { return at.guest.Do([] { return Tips::HasSeen("Tip_RobotFlat"); }); }, 20);
}
