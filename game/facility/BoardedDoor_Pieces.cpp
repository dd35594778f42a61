// Nails that fly off and boards that fall. Each peer has its own pieces.
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Tween.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/render/Renderer.h"
#include "game/effects/HitEffectsManager.h"
#include "game/facility/BoardedDoor.h"
#include "game/facility/DoorBoard.h"
#include "game/facility/DoorNail.h"

void BoardedDoor::OnHitsChanged(SyncChange change, int nail, const uint8_t& before, const uint8_t& now) {
    if (change == SyncChange::Set && size_t(nail) < _nails.size() && before < hitsPerNail &&
        now >= hitsPerNail) {
        PopNail(*_nails[size_t(nail)]);
        int board = _nailBoard[size_t(nail)];
        if (IsBoardOff(board)) DropBoard(*boards[size_t(board)]);
    }
    Refresh();
}

void BoardedDoor::Refresh() {
    for (size_t i = 0; i < boards.size(); ++i)
        if (boards[i]) boards[i]->gameObject.SetActive(!IsBoardOff(int(i)));
    for (size_t i = 0; i < _nails.size(); ++i) {
        if (!_nails[i]) continue;
        _nails[i]->gameObject.SetActive(!IsNailOut(int(i)));
        _nails[i]->SetPulled(nailPullDistance * NailProgress(int(i)));
    }
}

void BoardedDoor::PopNail(const DoorNail& nail) {
    Random& random = Dice();
    Vector3 way = nail.transform.Right(), place = nail.transform.Position();
    Rigidbody& piece = MakeDebris(nail.gameObject, 0.05f);
    piece.SetVelocity(way * nailPopSpeed + random.InSphere() * (nailPopSpeed * 0.3f));
    piece.SetAngularVelocity(random.InSphere() * 20);
    SoundFX::PlayAt(nailPopSound, place);
    if (HitEffectsManager* effects = HitEffectsManager::Instance())
        effects->PlayProfile(nailPopEffect.get(), place, way);
}

void BoardedDoor::DropBoard(const DoorBoard& board) {
    Rigidbody& piece = MakeDebris(board.gameObject, 2);
    piece.SetVelocity(transform.ToWorldDirection(boardPopVelocity));
    piece.SetAngularVelocity(Dice().InSphere() * 1.5f);
    SoundFX::PlayAt(boardFallSound, board.transform.Position());
    auto* renderer = board.gameObject.GetInChildren<Renderer>();
    Vector3 center = renderer ? renderer->WorldBounds().Center() : board.transform.Position();
    if (HitEffectsManager* effects = HitEffectsManager::Instance())
        effects->PlayProfile(boardFallEffect.get(), center, Vector3::Up());
}

// A loose copy, without the components that made it a part of the door.
Rigidbody& BoardedDoor::MakeDebris(const GameObject& source, float mass) {
    GameObject& piece = Instantiate(source, source.transform.Position(), source.transform.Rotation());
    piece.transform.SetLocalScale(source.transform.WorldScale());
    for (DoorNail* nail : piece.GetAllInChildren<DoorNail>(true)) {
        if (&nail->gameObject == &piece)
            Destroy(*nail);
        else
            DestroyNow(nail->gameObject);
    }
    for (DoorBoard* board : piece.GetAllInChildren<DoorBoard>(true)) Destroy(*board);
    if (int layer = Layers::Number(debrisLayerName); layer >= 0) Collider::SetLayers(piece, layer);
    for (MeshCollider* collider : piece.GetAllInChildren<MeshCollider>(true)) collider->SetConvex(true);
    auto* body = piece.Get<Rigidbody>();
    if (!body) body = &piece.Add<Rigidbody>();
    body->SetKinematic(false);
    body->mass = mass;
    // Keeps no more pieces than the door has, as a host could let the same ones fall again and again.
    _debris.emplace_back(piece);
    if (_debris.size() > _nails.size() + boards.size()) {
        if (_debris.front()) Destroy(*_debris.front());
        _debris.pop_front();
    }
    CallLater(piece, debrisLifetime, [&piece] { Destroy(piece); });
    return *body;
}
