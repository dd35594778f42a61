#include "game/menus/HoverHint.h"

#include "engine/ui/events/EventSystem.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(HoverHint) { FIELDS(key); }
COMPONENT_CLASS(HoverHintBox) { type.Requires<UiText>(); }

static PeerLocal<Ref<HoverHint>> s_hovered;

const HoverHint* HoverHint::Current() {
    const EventSystem* events = EventSystem::Current(); // with a mouse, nothing stays selected
    if (events && events->Selected()) return events->Selected()->GetInParents<HoverHint>();
    return *s_hovered && (*s_hovered)->IsActive() ? s_hovered->Get() : nullptr;
}

void HoverHint::OnPointerEnter(PointerEvent&) { *s_hovered = this; }
void HoverHint::OnPointerExit(PointerEvent&) {
    if (*s_hovered == this) *s_hovered = nullptr;
}

void HoverHintBox::Update() {
    const HoverHint* hint = HoverHint::Current();
    gameObject.Get<UiText>()->text = hint ? LocalizationManager::Get(hint->key) : "";
}
