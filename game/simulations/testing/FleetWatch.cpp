#include "game/simulations/testing/FleetWatch.h"

#include "engine/base/Log.h"
#include "engine/navigation/Navigation.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/physics/Physics.h"
#include "game/fleet/flight/DeliveryDrone.h"
#include "game/fleet/robots/CollectorBot.h"

void FleetWatch::Complain(const std::string& robot, const std::string& about) {
    std::string complaint = robot + " " + about;
    if (std::ranges::find(complaints, complaint) == complaints.end()) complaints.push_back(complaint);
}

void FleetWatch::Look() {
    static const uint32_t walls = Layers::Mask({"Default", "Ground", "Doors"});
    auto describe = [](Vector3 place) {
        return fmt::format("({:.1f}, {:.1f}, {:.1f})", place.x, place.y, place.z);
    };
    for (const DeliveryDrone* drone : DeliveryDrone::All()) {
        Vector3 place = drone->transform.Position();
        if (drone->IsAirborne() && Physics::CheckSphere(place, 0.15f, walls, Physics::Triggers::Ignore))
            Complain(drone->gameObject.id, "flies through a wall at " + describe(place));
    }
    for (const CollectorBot* robot : CollectorBot::All()) {
        Vector3 place = robot->transform.Position();
        if (!robot->HangsInTheAir() && !Navigation::Sample(place, 0.5f))
            Complain(robot->gameObject.id, "has left the floor at " + describe(place));
    }
}

std::string FleetWatch::Tell() const {
    std::string text;
    auto tell = [&](auto* robot) {
        std::vector<ItemAttribute> rows;
        robot->GetInfoAttributes(rows);
        Vector3 place = robot->transform.Position();
        text += fmt::format("{} {} at ({:.1f}, {:.1f}, {:.1f}); ", robot->gameObject.id,
                            rows.back().valueText, place.x, place.y, place.z);
    };
    for (CollectorBot* robot : CollectorBot::All()) tell(robot);
    for (DeliveryDrone* drone : DeliveryDrone::All()) tell(drone);
    return text;
}
