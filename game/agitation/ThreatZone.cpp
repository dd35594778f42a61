/*
 * Lists the enabled zones of each peer and answers with the strongest effect at a place.
 * Overlapping zones do not add up, and outside them the multiplier is 1 and the danger 0.
 */
#include "game/agitation/ThreatZone.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"

#include <algorithm>

COMPONENT_CLASS(ThreatZone) { FIELDS(radius, agitationMultiplier, baseDanger, edgeFalloff); }

static PeerLocal<std::vector<ThreatZone*>> s_zones;

void ThreatZone::OnEnable() { s_zones->push_back(this); }
void ThreatZone::OnDisable() { std::erase(*s_zones, this); }
int ThreatZone::Count() { return int(s_zones->size()); }

float ThreatZone::Influence01(Vector3 point) const {
    float distance = Distance(transform.Position(), point);
    if (distance >= radius) return 0;
    float inner = radius * (1 - edgeFalloff);
    // With a radius of 4 and a falloff of 0.3, inner is 2.8, so 3.4 gives 0.5. A falloff of 0
    // never gets as far as this division.
    return distance <= inner ? 1 : (distance - radius) / (inner - radius);
}

float ThreatZone::MultiplierAt(Vector3 point) {
    float most = 1;
    for (const ThreatZone* zone : *s_zones)
        most = Max(most, 1 + (zone->agitationMultiplier - 1) * zone->Influence01(point));
    return most;
}

float ThreatZone::DangerAt(Vector3 point) {
    float most = 0;
    for (const ThreatZone* zone : *s_zones) most = Max(most, zone->baseDanger * zone->Influence01(point));
    return most;
}
