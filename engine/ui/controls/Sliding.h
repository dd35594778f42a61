// What sliders and scrollbars share: a handle that moves along a track.
#pragma once

#include "engine/ui/controls/Selectable.h"

enum class SlideDirection : uint8_t { ToRight, ToLeft, ToTop, ToBottom }; // in which values grow
ENUM(SlideDirection);

class Sliding : public Selectable, public InitializeDragHandler, public DragHandler {
    COMPONENT(Sliding, Selectable);

public:
    SlideDirection direction = SlideDirection::ToRight;
    Ref<RectTransform> handle; // its parent is the track it moves on

    void OnPointerDown(PointerEvent& event) override;
    void OnInitializeDrag(PointerEvent& event) override;
    void OnDrag(PointerEvent& event) override;
    void OnMove(MoveEvent& event) override;

protected:
    bool IsVertical() const { return direction >= SlideDirection::ToTop; }
    bool IsReversed() const {
        return direction == SlideDirection::ToLeft || direction == SlideDirection::ToBottom;
    }
    // Makes an element extend from one share of its parent to another, along the direction.
    void Span(RectTransform* element, float from, float to) const;

    // How far along it is, 0..1, and how far a key moves it.
    virtual float Share() const = 0;
    virtual void SetShare(float share) = 0;
    virtual float Step() const = 0;
    virtual float HandleSize() const { return 0; } // as a share of the track, if the handle covers part of it

private:
    float ShareAt(const PointerEvent& event) const;
    float _grabbedAt = 0; // relative to the handle's middle
};
