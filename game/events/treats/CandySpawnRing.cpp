#include "game/events/treats/CandySpawnRing.h"

#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"

COMPONENT_CLASS(CandySpawnRing) { FIELDS(innerRadius, outerRadius); }

Vector3 CandySpawnRing::SamplePoint() const {
    Random& random = Dice();
    float radius = Sqrt(random.Float(innerRadius * innerRadius, outerRadius * outerRadius));
    float angle = random.Float(0, 2 * Pi);
    return transform.ToWorldPoint({radius * Cos(angle), 0, radius * Sin(angle)});
}
