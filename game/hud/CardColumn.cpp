#include "game/hud/CardColumn.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/player/Player.h"

COMPONENT_CLASS(CardColumn) { FIELDS(cards, margin, gap, widthAtScreen, closeUpSpeed); }

void CardColumn::Awake() {
    for (const Ref<RectTransform>& card : cards) _places.push_back({.usualWidth = card->size->x});
}

// Each card slides in and out by itself, along its row.
void CardColumn::LateUpdate() {
    float top = -margin;
    for (size_t i = 0; i < cards.size(); ++i) {
        RectTransform& card = *cards[i];
        Place& place = _places[i];
        const auto* group = card.gameObject.GetInParents<CanvasGroup>(); // null while the card is off
        bool isSeen = group && group->alpha > 0;
        place.top = isSeen ? MoveTowards(place.top, top, closeUpSpeed * Time::UnscaledDelta()) : top;
        card.size = {Player::IsAtScreen() ? widthAtScreen : place.usualWidth, card.size->y};
        card.SetAnchoredPosition({card.AnchoredPosition().x, place.top});
        if (isSeen) top -= card.Size().y + gap;
    }
}
