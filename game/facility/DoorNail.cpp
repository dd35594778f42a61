#include "game/facility/DoorNail.h"

#include "engine/objects/GameObject.h"
#include "game/audio/HitSurfaceTag.h"
#include "game/effects/HoverOutlineTarget.h"
#include "game/facility/BoardedDoor.h"

COMPONENT_CLASS(DoorNail) {}

void DoorNail::Awake() {
    _restLocalPos = transform.LocalPosition();
    HoverOutlineTarget::EnsureOn(gameObject);
    if (auto* tag = gameObject.Get<HitSurfaceTag>())
        tag->surface = SurfaceType::Bolt;
    else
        HitSurfaceTag::Add(gameObject, SurfaceType::Bolt);
}

void DoorNail::Bind(BoardedDoor& door, int index) {
    _door = &door;
    _index = index;
}

bool DoorNail::CanPull() const { return _door && gameObject.IsActive() && !_door->IsNailOut(_index); }
float DoorNail::Progress() const { return _door ? _door->NailProgress(_index) : 0; }

void DoorNail::SetPulled(float distance) {
    transform.SetLocalPosition(_restLocalPos + transform.LocalRotation().Right() * distance);
}
