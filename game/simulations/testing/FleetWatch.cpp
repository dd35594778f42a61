#include "game/simulations/testing/FleetWatch.h"

#include "engine/navigation/Navigation.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/fleet/drones/DeliveryDrone.h"
#include "game/fleet/robots/CollectorBot.h"

void FleetWatch::Complain(const std::string& robot, const std::string& about) {
    std::string complaint = robot + " " + about;
    if (std::ranges::find(complaints, complaint) == complaints.end()) complaints.push_back(complaint);
}

static std::string Describe(Vector3 place) {
    return fmt::format("({:.1f}, {:.1f}, {:.1f})", place.x, place.y, place.z);
}

// "[CollectorBot] 'Collector 2' sent home: couldn't …", unless a player or another world called it there.
void FleetWatch::Hear(std::string_view line) {
    constexpr std::string_view SentHome = " sent home: ";
    size_t end = line.find(SentHome);
    if (end == line.npos || line.find("recalled from its terminal") != line.npos ||
        line.find("another world was loaded") != line.npos)
        return;
    Complain(std::string(line.substr(0, end)),
             "was sent home: " + std::string(line.substr(end + SentHome.size())));
}

void FleetWatch::Look() {
    static const uint32_t walls = Layers::Mask({"Default", "Ground", "Doors"});
    for (const DeliveryDrone* drone : DeliveryDrone::All()) {
        Vector3 place = drone->transform.Position();
        Collider* wall[1];
        int& looks = _looksInWall[drone->gameObject.id];
        bool isInWall = drone->IsAirborne() &&
                        Physics::OverlapSphere(place, 0.15f, wall, walls, Physics::Triggers::Ignore) > 0;
        looks = isInWall ? looks + 1 : 0;
        constexpr int grazes = 5; // it can touch things around a bucket, but not stay there
        if (looks > grazes)
            Complain(drone->gameObject.id, "is in " + wall[0]->gameObject.name + " at " + Describe(place));
    }
    for (const CollectorBot* robot : CollectorBot::All()) {
        Vector3 place = robot->transform.Position();
        if (!robot->HangsInTheAir() && !Navigation::Sample(place, 0.5f))
            Complain(robot->gameObject.id, "has left the floor at " + Describe(place));
    }
}

std::string FleetWatch::Tell() const {
    std::string text;
    auto tell = [&](auto* robot) {
        std::vector<ItemAttribute> rows;
        robot->GetInfoAttributes(rows);
        Vector3 place = robot->transform.Position();
        text += fmt::format("{} {} at {}; ", robot->gameObject.id, rows.back().valueText, Describe(place));
    };
    for (CollectorBot* robot : CollectorBot::All()) tell(robot);
    for (DeliveryDrone* drone : DeliveryDrone::All()) tell(drone);
    return text;
}
