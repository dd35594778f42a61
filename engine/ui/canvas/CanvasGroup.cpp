#include "engine/ui/canvas/CanvasGroup.h"

#include "engine/objects/GameObject.h"
#include "engine/ui/layout/RectTransform.h"

COMPONENT_CLASS(CanvasGroup) { FIELDS(alpha, interactable, blocksRaycasts, ignoresParents); }
COMPONENT_CLASS(RectMask) { type.Requires<RectTransform>(); }

bool CanvasGroup::AllowUse(const GameObject& object) {
    for (const Transform* at = &object.transform; at; at = at->Parent())
        if (auto* group = at->gameObject.Get<CanvasGroup>(); group && group->IsEnabled()) {
            if (!group->interactable) return false;
            if (group->ignoresParents) break;
        }
    return true;
}
