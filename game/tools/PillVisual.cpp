#include "game/tools/PillVisual.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/render/MeshRenderer.h"

COMPONENT_CLASS(PillVisual) {
    PRIVATE_FIELDS(meshes);
    type.Requires<MeshRenderer>();
}

void PillVisual::Awake() {
    if (_meshes.empty()) LogError("PillVisual '{}': no variant meshes assigned.", gameObject.name);
}

void PillVisual::Show(int index) {
    int count = VariantCount();
    if (count > 0) gameObject.Get<MeshRenderer>()->mesh = _meshes[size_t((index % count + count) % count)];
}
