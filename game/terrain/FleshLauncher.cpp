#include "game/terrain/FleshLauncher.h"

#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/terrain/EggFleshPickup.h"
#include "game/terrain/FleshSpawnPlacer.h"

#include <limits>

void FleshLauncher::FromFace(Vector3 point, Vector3 normal, float spread, float volume, int count,
                             int dugLayer) const {
    constexpr float AboveFace = 0.1f, Tilt = 0.4f;
    if (!original) return;
    Vector3 out = normal.SqrLength() > 1e-6f ? normal.Normalized() : Vector3::Up();
    float share = volume / float(count), clearance = original->ClearanceRadius(share, dugLayer);
    for (int i = 0; i < count; ++i) {
        Vector3 aside;
        if (count > 1) aside = ProjectOnPlane(Dice().InSphere(), out) * spread;
        Vector3 place = FleshSpawnPlacer::OnFace(original->gameObject.Layer(),
                                                 point + out * AboveFace + aside, out, clearance);
        Vector3 outward = aside.SqrLength() > 1e-6f ? (out + aside.Normalized() * Tilt).Normalized() : out;
        Launch(place, aim(outward, place, out), share, dugLayer);
    }
}

void FleshLauncher::FromBlast(Vector3 centre, float radius, float volume, int dugLayer) const {
    if (!original) return;
    float spread = radius * 0.8f;
    Vector3 place =
        FleshSpawnPlacer::InBlast(original->gameObject.Layer(), centre + Dice().InSphere() * spread, centre,
                                  spread, original->ClearanceRadius(volume, dugLayer));
    Vector3 away = place - centre, outward = away.SqrLength() > 1e-4f ? away.Normalized() : Vector3::Up();
    Launch(place, aim(outward, place, outward), volume, dugLayer);
}

void FleshLauncher::Launch(Vector3 place, Vector3 direction, float volume, int dugLayer) const {
    auto& piece = *Instantiate(original->gameObject, place, {}).Get<EggFleshPickup>();
    piece.SetData(direction, volume, dugLayer);
    NetworkServer::Spawn(piece.gameObject);
    piece.Init(speed);
}

float FleshLauncher::VolumeOfUnits(int units) {
    ResourcePickupManager* manager = ResourcePickupManager::Instance();
    return units > 0 && manager ? manager->UnitsToVolume(units) : std::numeric_limits<float>::infinity();
}

int FleshLauncher::CountFor(float volume, float largest) {
    constexpr float MostPieces = 32;
    return CeilToInt(Clamp(volume / largest, 1.0f, MostPieces));
}
