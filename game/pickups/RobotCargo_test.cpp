#include "game/pickups/RobotCargo.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/BoxCollider.h"

#include <doctest/doctest.h>

TEST_CASE("machines respect each other's claims, until the other one is gone") {
    Peer peer({});
    Peer::Scope scope(peer);
    auto thing = [](const char* name) -> Component& { return GameObject::Create(name).Add<BoxCollider>(); };
    Component &bucket = thing("bucket"), &piece = thing("piece");
    Component &robot = thing("robot"), &drone = thing("drone"), &cart = thing("cart");

    CHECK(RobotCargo::TryClaim(bucket, robot));
    CHECK(RobotCargo::TryClaim(bucket, robot));
    CHECK_FALSE(RobotCargo::TryClaim(bucket, drone));
    RobotCargo::Release(bucket, drone); // it isn't the drone's
    CHECK(RobotCargo::ClaimantOf(bucket) == &robot);
    RobotCargo::ForceClaim(bucket, cart);
    RobotCargo::Release(bucket, robot);
    CHECK(RobotCargo::IsClaimedByOther(bucket, robot));
    CHECK_FALSE(RobotCargo::IsClaimedByOther(bucket, cart));

    RobotCargo::SetCarried(bucket, cart);
    RobotCargo::TryClaim(piece, robot);
    DestroyNow(cart.gameObject);
    CHECK_FALSE(RobotCargo::IsClaimed(bucket));
    CHECK_FALSE(RobotCargo::IsCarried(bucket));
    CHECK(RobotCargo::TryClaim(bucket, drone));
    RobotCargo::SetCarried(bucket, drone);
    RobotCargo::ReleaseAll(drone);
    CHECK_FALSE(RobotCargo::IsClaimed(bucket));
    CHECK_FALSE(RobotCargo::IsCarried(bucket));
    CHECK(RobotCargo::IsClaimed(piece));

    RobotCargo::MarkAbandoned(bucket);
    RobotCargo::MarkGivenUp(piece);
    for (int i = 0; i < 200; ++i) { // many that are soon forgotten
        Component& passing = thing("passing");
        RobotCargo::TryClaim(passing, robot);
        DestroyNow(passing.gameObject);
    }
    CHECK(RobotCargo::IsClaimed(piece));
    CHECK(RobotCargo::IsAbandoned(bucket));
    RobotCargo::ClearAbandoned(bucket);
    CHECK_FALSE(RobotCargo::IsAbandoned(bucket));
    CHECK(RobotCargo::IsGivenUp(piece));
}
