// A window onto contents that are larger than itself. The content is attached to the window's top left and
// can be moved with the wheel, by dragging, or with scrollbars.
#pragma once

#include "engine/ui/controls/Scrollbar.h"

class ScrollView : public Component,
                   public InitializeDragHandler,
                   public DragHandler,
                   public EndDragHandler,
                   public ScrollHandler {
    COMPONENT(ScrollView, Component);

public:
    Ref<RectTransform> content;
    Ref<RectTransform> viewport; // the content's parent, with a RectMask; null: the view itself
    bool horizontal = false, vertical = true;
    Ref<Scrollbar> horizontalBar, verticalBar; // hidden while everything is visible
    float wheelStep = 60;                      // units per notch

    Vector2 velocity; // units a second, after a flick

    // The scroll position, from 0 at the left and bottom to 1 at the right and top.
    Vector2 Position() const;
    void SetPosition(Vector2 position);
    const RectTransform& Window() const;

    void OnInitializeDrag(PointerEvent& event) override;
    void OnDrag(PointerEvent& event) override;
    void OnEndDrag(PointerEvent& event) override;
    void OnScroll(PointerEvent& event) override;

protected:
    void OnEnable() override;
    void LateUpdate() override;

private:
    Vector2 Room() const; // how much larger the content is
    void MoveBy(Vector2 way);

    Vector2 _dragged; // in this frame
    bool _isDragged = false;
};
