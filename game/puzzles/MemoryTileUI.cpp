/*
 * Turns a card by narrowing it to nothing, swapping its sides and widening it again. Turn records
 * the new side at once, so IsFaceUp is ahead of what is drawn.
 */
#include "game/puzzles/MemoryTileUI.h"

#include "engine/objects/Tween.h"
#include "engine/ui/canvas/UiImage.h"

COMPONENT_CLASS(MemoryTileUI) { FIELDS(iconImage, front, back, flipDuration); }

void MemoryTileUI::SetFront(const std::shared_ptr<Sprite>& picture) { iconImage->sprite = picture; }

bool MemoryTileUI::IsAnimating() const { return HasTweens(gameObject); }

void MemoryTileUI::ShowSide(bool isFront) {
    front->SetActive(isFront);
    back->SetActive(!isFront);
}

void MemoryTileUI::Turn(bool up, bool animate) {
    if (up == _isFaceUp) return;
    _isFaceUp = up;
    CancelTweens(gameObject);
    if (!animate) return ShowSide(up);
    StartTween(gameObject, flipDuration, [this, up](float share) {
        bool isHalfway = share >= 0.5f;
        if (isHalfway) ShowSide(up);
        // A quarter of the way the width is 1 - 0.25 = 0.75, at half it is 0, and at three
        // quarters it is 0.75 again.
        float width =
            isHalfway ? Evaluate(Ease::OutQuad, share * 2 - 1) : 1 - Evaluate(Ease::InQuad, share * 2);
        transform.SetLocalScale({width, 1, 1});
    });
}
