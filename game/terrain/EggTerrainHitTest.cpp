/*
 * Lets someone dig with the mouse: a right click casts a ray from the camera and edits the flesh
 * where it hits. The edit goes through the sync component if there is one, otherwise straight to
 * the local terrain.
 */
#include "game/terrain/EggTerrainHitTest.h"

#include "engine/input/Input.h"
#include "engine/input/Key.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"

COMPONENT_CLASS(EggTerrainHitTest) { PRIVATE_FIELDS(camera, digRadius, digSpeed); }

void EggTerrainHitTest::Awake() {
    _eggTerrain = GameObject::Find<EggTerrain>();
    _sync = GameObject::Find<EggTerrainSync>();
}

void EggTerrainHitTest::Update() {
    Input& input = Input::Current();
    const InputDevice* mouse = input.Latest("Mouse");
    Camera* camera = _camera ? _camera.Get() : Camera::Main();
    // WasPressed limits this to one edit per click, however long the button is held.
    if (!mouse || !camera || !_eggTerrain || !mouse->Find("rightButton")->WasPressed()) return;
    RaycastHit hit;
    Ray ray = camera->ScreenToRay(mouse->Find("position")->Vector());
    if (!Physics::Raycast(ray.origin, ray.direction, hit)) return;
    // A negative weight adds flesh, so holding left shift fills instead of digs.
    float weight = input.IsHeld(Key::LeftShift) ? -_digSpeed : _digSpeed;
    // 255 allows all eight type bits, the same as the default mask that Terraform uses below.
    if (_sync)
        _sync->RequestTerraform(hit.point, weight, _digRadius, 255);
    else
        _eggTerrain->Terraform(hit.point, weight, _digRadius);
}
