#include "game/simulations/testing/FleetWatch.h"

#include "engine/navigation/Navigation.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/facility/BadgeReader.h"
#include "game/facility/GarageTerminal.h"
#include "game/fleet/flight/DeliveryDrone.h"
#include "game/fleet/robots/CollectorBot.h"

void FleetWatch::Complain(const std::string& robot, const std::string& about) {
    std::string complaint = robot + " " + about;
    if (std::ranges::find(complaints, complaint) == complaints.end()) complaints.push_back(complaint);
}

static std::string Describe(Vector3 place) {
    return fmt::format("({:.1f}, {:.1f}, {:.1f})", place.x, place.y, place.z);
}

// A badge in its terminal calls a robot home at once.
static bool IsCalledHome(const FleetBot& robot) {
    const GarageTerminal* terminal = robot.PurchaseTerminal();
    const auto* reader = terminal ? terminal->gameObject.GetInChildren<BadgeReader>() : nullptr;
    return reader && reader->HasBadge();
}

void FleetWatch::NoteJump(const FleetBot& robot) {
    constexpr float fastest = 10; // metres a second
    const std::string& id = robot.gameObject.id;
    Seen now{robot.transform.Position(), Time::Now()}, before = _seen.try_emplace(id, now).first->second;
    _seen[id] = now;
    bool hasJumped = Distance(before.place, now.place) > fastest * Max(1, float(now.time - before.time));
    if (hasJumped && !IsCalledHome(robot)) Complain(id, "found no way home from " + Describe(before.place));
}

void FleetWatch::Look() {
    static const uint32_t walls = Layers::Mask({"Default", "Ground", "Doors"});
    for (const DeliveryDrone* drone : DeliveryDrone::All()) {
        Vector3 place = drone->transform.Position();
        NoteJump(*drone);
        Collider* wall[1];
        int& looks = _looksInWall[drone->gameObject.id];
        bool isInWall = drone->IsAirborne() &&
                        Physics::OverlapSphere(place, 0.15f, wall, walls, Physics::Triggers::Ignore) > 0;
        looks = isInWall ? looks + 1 : 0;
        constexpr int grazes = 5; // it may touch what stands round a bucket, but not stay there
        if (looks > grazes)
            Complain(drone->gameObject.id, "is in " + wall[0]->gameObject.name + " at " + Describe(place));
    }
    for (const CollectorBot* robot : CollectorBot::All()) {
        Vector3 place = robot->transform.Position();
        NoteJump(*robot);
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
