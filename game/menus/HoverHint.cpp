#include "game/menus/HoverHint.h"

#include "engine/ui/events/EventSystem.h"
#include "game/input/ActiveInput.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(HoverHint) { FIELDS(key); }
COMPONENT_CLASS(HoverHintBox) { type.Requires<UiText>(); }

static PeerLocal<Ref<HoverHint>> s_hovered;

const HoverHint* HoverHint::Current() {
    if (!ActiveInput::UsingGamepad())
        return *s_hovered && (*s_hovered)->IsActive() ? s_hovered->Get() : nullptr;
    const EventSystem* events = EventSystem::Current();
    return events && events->Selected() ? events->Selected()->GetInParents<HoverHint>() : nullptr;
}

void HoverHint::OnPointerEnter(PointerEvent&) { *s_hovered = this; }
void HoverHint::OnPointerExit(PointerEvent&) {
    if (*s_hovered == this) *s_hovered = nullptr;
}

void HoverHintBox::Update() {
    const HoverHint* hint = HoverHint::Current();
    gameObject.Get<UiText>()->text = hint ? LocalizationManager::Get(hint->key) : "";
}
