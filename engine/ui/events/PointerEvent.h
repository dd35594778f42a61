// What a pointer is doing: a mouse, a finger, or anything that code moves over a canvas.
#pragma once

#include "engine/ui/canvas/Canvas.h"

enum class PointerButton : uint8_t { Left, Right, Middle };

struct PointerEvent {
    PointerButton button = PointerButton::Left;
    Vector2 position, delta, pressPosition; // pixels from the bottom left
    Vector2 scroll;                         // notches since the last frame
    int clicks = 0;                         // in quick succession on the same element

    UiHit hit, pressHit;          // under the pointer now, and where it was pressed
    Ref<GameObject> entered;      // the object it is over
    Ref<GameObject> pressed;      // the one that took the press, and will get the click
    Ref<GameObject> rawPressed;   // the one that was directly under it
    Ref<GameObject> dragged;      // the one that takes the drag
    bool isDragging = false;      // the drag has begun
    bool mayClick = false;        // until the press becomes a drag
    bool hasDragThreshold = true; // a drag begins after a few pixels, not at once
};
