#include "game/shop/CartRowView.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Tween.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Button.h"
#include "engine/ui/layout/LayoutElement.h"
#include "game/shop/GoodsImage.h"

COMPONENT_CLASS(CartRowView) {
    FIELDS(image, nameText, lineTotalText, qtyText, minusButton, plusButton, trashButton, enterDuration,
           exitDuration);
    type.Requires<CanvasGroup>();
    type.Requires<LayoutElement>();
}

void CartRowView::Enter() {
    auto* group = gameObject.Get<CanvasGroup>();
    StartTween(gameObject, enterDuration,
               [this, group](float share) {
                   group->alpha = share;
                   transform.SetLocalScale(Vector3::One() * Lerp(0.85f, 1, share));
               },
               {.ease = Ease::OutQuad});
}

// The other lines close up at once.
void CartRowView::Leave() {
    auto* group = gameObject.Get<CanvasGroup>();
    group->interactable = group->blocksRaycasts = false;
    gameObject.Get<LayoutElement>()->ignoreLayout = true;
    CancelTweens(gameObject);
    StartTween(gameObject, exitDuration,
               [this, group](float share) {
                   group->alpha = 1 - share;
                   transform.SetLocalScale(Vector3::One() * Lerp(1, 0.7f, share));
               },
               {.ease = Ease::InQuad, .done = [this] { Destroy(gameObject); }});
}
