#include "engine/scenery/SolidBoxes.h"

#include "engine/objects/GameObject.h"
#include "engine/physics/BoxCollider.h"
#include "engine/render/Renderer.h"

COMPONENT_CLASS(SolidBoxes) { PRIVATE_FIELDS(made); }

void SolidBoxes::Awake() {
    Renderer* renderer = gameObject.Get<Renderer>();
    if (_made || !renderer || !renderer->GetMesh()) return;
    _made = true;
    for (const MeshBox& box : renderer->GetMesh()->boxes) {
        if (box.rotation == Quaternion()) {
            gameObject.Add<BoxCollider>().SetBox(box.center, box.size);
            continue;
        }
        GameObject& turned = GameObject::Create("Solid", &transform);
        turned.SetLayer(gameObject.Layer());
        turned.transform.SetLocalPose(box.center, box.rotation);
        turned.Add<BoxCollider>().SetBox({}, box.size);
    }
}
