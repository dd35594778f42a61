/*
 * Turns a finished piece and its bolts into separate physics objects, and tells the pickups
 * resting on it that their support is gone. PhysicsifyAndRelease detaches the bolts, then passes
 * the piece and each bolt to MakeDebris with one shared random generator, so the order of those
 * calls decides each object's spin.
 */
#include "engine/effects/ImpactObject.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/render/MeshRenderer.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/scaffold/ScaffoldBlockerCollider.h"
#include "game/scaffold/ScaffoldBoltVisual.h"
#include "game/scaffold/ScaffoldDebris.h"
#include "game/scaffold/ScaffoldManager.h"

namespace {
constexpr float DebrisMass = 0.5f, DebrisSpin = 2; // radians per second

void MakeDebris(GameObject& object, int layer, const std::shared_ptr<ImpactMaterial>& surface, Random& random,
                GameObject* impactEffect) {
    const auto* renderer = object.Get<MeshRenderer>();
    // Builds a collider from the mesh only if neither the object nor its children have one.
    if (!object.GetInChildren<Collider>() && renderer && renderer->mesh) {
        auto& collider = object.Add<MeshCollider>();
        collider.SetConvex(true);
        collider.SetMesh(renderer->mesh);
    }
    Collider::SetLayers(object, layer);
    auto& body = object.Add<Rigidbody>();
    body.mass = DebrisMass;
    if (surface) object.Add<ImpactObject>().surface = surface;
    // Drawn in separate steps because C++ doesn't fix the order in which function arguments are
    // evaluated, and peers must draw in the same order.
    float x = random.Float(-DebrisSpin, DebrisSpin), y = random.Float(-DebrisSpin, DebrisSpin);
    body.SetAngularVelocity({x, y, random.Float(-DebrisSpin, DebrisSpin)});
    object.Add<ScaffoldDebris>().Initialize(impactEffect);
}
}

// Every peer uses the same random numbers for the same piece.
void ScaffoldManager::PhysicsifyAndRelease(ScaffoldVisual& visual) {
    visual.LetFall();
    visual.transform.SetParent(nullptr);
    if (GameObject* effect = visual.ImpactEffect()) effect->SetActive(false);
    // Unsigned arithmetic, so large ids wrap round instead of overflowing. Piece 3 gets the seed
    // 23757.
    Random random(uint32_t(visual.PieceId()) * 7919u);
    std::vector<ScaffoldBoltVisual*> bolts = visual.Bolts();
    // Must happen before the piece becomes debris, or a bolt's collider would be taken for the
    // piece's own.
    for (ScaffoldBoltVisual* bolt : bolts) bolt->transform.SetParent(nullptr);
    MakeDebris(visual.gameObject, _debrisLayer, pieceDebrisImpactMaterial, random, visual.ImpactEffect());
    for (ScaffoldBoltVisual* bolt : bolts) {
        MakeDebris(bolt->gameObject, _debrisLayer, boltDebrisImpactMaterial, random, nullptr);
        bolt->SetEnabled(false);
    }
}

// Whatever touches the piece, or lies within a floor's unsupportBounds
void ScaffoldManager::UnsupportPickups(const ScaffoldVisual& visual) const {
    constexpr float touch = 0.05f;
    ResourcePickupManager* pickups = ResourcePickupManager::Instance();
    if (!pickups) return;
    // Triggers and blocker colliders are left out. Half of each box's size is scaled to world
    // units and then widened by touch: a 3 m side gives 1.55 m from the centre, enough to reach
    // pickups resting on the surface.
    for (const auto* box : visual.gameObject.GetAllInChildren<BoxCollider>())
        if (!box->IsTrigger() && !box->gameObject.Get<ScaffoldBlockerCollider>())
            pickups->UnsupportPickupsInBox(box->transform.ToWorldPoint(box->Center()),
                                           box->Size() * 0.5f * box->transform.WorldScale() +
                                               Vector3::One() * touch,
                                           box->transform.Rotation());
}
