#include "game/fleet/drones/DepositDropPoint.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/pickups/RobotCargo.h"
#include "game/tools/Bucket.h"

COMPONENT_CLASS(DepositDropPoint) { FIELDS(places); }

void DepositDropPoint::OnEnable() { s_all->push_back(this); }
void DepositDropPoint::OnDisable() { std::erase(*s_all, this); }

std::vector<Vector3> DepositDropPoint::FreePlaces() const {
    constexpr float Width = 0.3f;
    std::vector<Vector3> free;
    for (Vector3 place : places) {
        place = transform.ToWorldPoint(place);
        bool isTaken = std::ranges::any_of(Bucket::All(), [&](const Bucket* bucket) {
            Vector3 below = place - bucket->transform.Position();
            return !bucket->PickupLocked && !RobotCargo::IsCarried(*bucket) && below.y > 0 &&
                   below.Flat().Length() < Width;
        });
        if (!isTaken) free.push_back(place);
    }
    return free;
}
