/*
 * On the frame of a click, casts a ray through the pointer and sends the hit through EggShellSync,
 * or straight to the piece if Awake found no sync object.
 */
#include "game/shell/EggShellHitTest.h"

#include "engine/input/Input.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "game/shell/EggShellChunk.h"
#include "game/shell/EggShellSync.h"

COMPONENT_CLASS(EggShellHitTest) { PRIVATE_FIELDS(camera, weakThreshold); }

void EggShellHitTest::Awake() { _sync = GameObject::Find<EggShellSync>(); }

void EggShellHitTest::Update() {
    const InputDevice* mouse = Input::Current().Latest("Mouse");
    Camera* camera = _camera ? _camera.Get() : Camera::Main();
    if (!mouse || !camera || !mouse->Find("leftButton")->WasPressed()) return;
    RaycastHit hit;
    Ray ray = camera->ScreenToRay(mouse->Find("position")->Vector());
    if (!Physics::Raycast(ray.origin, ray.direction, hit)) return;
    // Whatever else the ray meets has no EggShellChunk, and the click is then ignored.
    auto* chunk = hit.collider->gameObject.Get<EggShellChunk>();
    if (chunk && _sync)
        _sync->RequestHitChunk(chunk->ChunkId(), _weakThreshold);
    else if (chunk)
        chunk->Hit(_weakThreshold);
}
