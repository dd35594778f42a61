// The garage's robots with a crew, one of them on a bad line.
#include "game/economy/FinanceManager.h"
#include "game/facility/BadgeReader.h"
#include "game/fleet/flight/DeliveryDrone.h"
#include "game/fleet/robots/BotBreakdown.h"
#include "game/fleet/testing/RobotCrew.h"
#include "game/items/NetworkItemSync.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/TakePicture.h"

#include <doctest/doctest.h>

TEST_CASE("a robot is bought, fetches a bucket and fills it; a wrench gets it going again") {
    RobotCrew at;
    auto& robot = at.Find<CollectorBot>(at.host, "collector-1");
    auto& seen = at.Find<CollectorBot>(at.guest, "collector-1");
    Bucket& bucket = at.AddBucket({-22.5f, 0.1f, 3});
    at.DropCrystals(6, {-25, 0, 0.5f});
    at.crew.Run(2);
    CHECK_FALSE(seen.ShowInfo()); // nobody's yet

    at.host.Do([&] {
        FinanceManager::Credit(at.guest.Player()->steamId, 250000, "", "Reason_Deposit_Payout");
        robot.PurchaseTerminal()->gameObject.GetInChildren<BadgeReader>()->ServerInsertBadge(*at.host.Body(1), 0);
    });
    at.crew.RunUntil([&] { return seen.IsPurchased(); }, 4);
    CHECK(at.guest.Player()->balanceCents == 2000);
    at.crew.RunUntil([&] { return seen.HasBucket() && bucket.CurrentUnits() == 5; }, 15);

    auto& wear = *at.host.Do([&] { return robot.gameObject.Get<BotBreakdown>(); });
    at.host.Do([&] { wear.ServerBreak(); });
    at.crew.Run(1);
    CHECK(seen.IsBroken());
    CHECK_FALSE(seen.HasBucket());
    Vector3 place = robot.transform.Position();
    at.Give("Prefabs/Tools/Wrench");
    at.guest.Stand(place + Vector3{0, 0, -1.3f}, place + Vector3{0, 0.5f, 0});
    at.crew.Run(0.6);
    at.guest.HoldButton();
    at.crew.RunUntil([&] { return !seen.IsBroken(); }, 8);
    at.guest.HoldButton("leftButton", false);
    CHECK(wear.Condition01() > 0.99f);
    CHECK(Distance(robot.transform.Position(), place) < 0.5f);
    at.crew.RunUntil([&] { return bucket.IsFull() && !robot.HasBucket(); }, 15);
    CHECK(Distance(seen.transform.Position(), robot.transform.Position()) < 1);
}
