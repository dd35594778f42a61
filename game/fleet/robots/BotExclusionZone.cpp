/*
 * Keeps a list of the enabled zones and tests a point against each until one contains it.
 */
#include "game/fleet/robots/BotExclusionZone.h"

#include "engine/objects/Peer.h"
#include "engine/objects/Transform.h"

COMPONENT_CLASS(BotExclusionZone) { FIELDS(radius, height); }

void BotExclusionZone::OnEnable() { s_all->push_back(this); }
void BotExclusionZone::OnDisable() { std::erase(*s_all, this); }

bool BotExclusionZone::Contains(Vector3 worldPos) {
    return std::ranges::any_of(*s_all, [&](const auto* zone) { return zone->ContainsPoint(worldPos); });
}

bool BotExclusionZone::ContainsPoint(Vector3 worldPos) const {
    Vector3 up = transform.Up(), way = worldPos - transform.Position();
    // Splits the offset into height and sideways distance, so a tilted zone works too. With a
    // height of 2, points up to 1 above or below the centre count.
    float along = Dot(way, up);
    return Abs(along) <= height / 2 && (way - up * along).SqrLength() <= radius * radius;
}
