// What a pointer does: a mouse, a finger, or whatever code moves over a canvas.
#pragma once

#include "engine/ui/canvas/Canvas.h"

enum class PointerButton : uint8_t { Left, Right, Middle };

struct PointerEvent {
    PointerButton button = PointerButton::Left;
    Vector2 position, delta, pressPosition; // pixels from the bottom left
    Vector2 scroll;                         // notches since the last frame
    int clicks = 0;                         // in a short time on the same element

    UiHit hit, pressHit;          // under the pointer now, and where it was pressed
    Ref<GameObject> entered;      // over which it is
    Ref<GameObject> pressed;      // that took the press, and will take the click
    Ref<GameObject> rawPressed;   // that lay there
    Ref<GameObject> dragged;      // that takes the drag
    bool isDragging = false;      // the drag has begun
    bool mayClick = false;        // until it becomes a drag
    bool hasDragThreshold = true; // a drag begins after some pixels, not at once
};
