// What all controls have in common: they can be usable or not, can be selected, show their state with a tint,
// and know which controls are next to them.
#pragma once

#include "engine/objects/Event.h"
#include "engine/ui/events/EventSystem.h"

class Selectable : public Component,
                   public PointerEnterHandler,
                   public PointerExitHandler,
                   public PointerDownHandler,
                   public PointerUpHandler,
                   public SelectHandler,
                   public DeselectHandler,
                   public MoveHandler {
    COMPONENT(Selectable, Component);

public:
    Selectable();

    RectTransform& rect;

    bool Interactable() const { return _interactable; }
    void SetInteractable(bool interactable);
    // Interactable, active, on a canvas that isn't hidden, and no parent group forbids it.
    bool IsUsable() const;

    enum Transition : uint8_t { None, ColorTint };
    Transition transition = ColorTint;
    Ref<Graphic> targetGraphic; // gets the tint; null: the one on the same object
    struct Tints {
        Color normal, highlighted{0.85f, 0.85f, 0.85f}, pressed{0.6f, 0.6f, 0.6f},
            selected{0.85f, 0.85f, 0.85f}, disabled{0.6f, 0.6f, 0.6f, 0.5f};
        float fadeDuration = 0.1f;
        bool operator==(const Tints&) const = default;
        RECORD(Tints);
    };
    Tints tints;

    // Where Move leads from here: to the control set for that direction, or else to the nearest one there. A control
    // that is Nowhere is found only where it is set, but leads on like any other.
    enum Navigation : uint8_t { Nowhere, Horizontal, Vertical, Automatic };
    Navigation navigation = Automatic;
    Ref<Selectable> left, above, right, below;
    Selectable* Find(MoveDirection direction) const;

    static const std::vector<Selectable*>& All(); // active ones, in the order they became active

    bool IsHighlighted() const { return _isUnderPointer; }
    bool IsPressed() const { return _isPressed; }
    bool IsSelected() const;
    void Select();

    void OnPointerEnter(PointerEvent& event) override;
    void OnPointerExit(PointerEvent& event) override;
    void OnPointerDown(PointerEvent& event) override;
    void OnPointerUp(PointerEvent& event) override;
    void OnSelect(SelectEvent&) override {}
    void OnDeselect(SelectEvent&) override {}
    void OnMove(MoveEvent& event) override;

protected:
    void OnEnable() override;
    void OnDisable() override;
    void Update() override;

    // Looks pressed for a moment, when a key has pressed it.
    void ShowPress();

private:
    Color WantedTint() const;
    Graphic* Target() const;

    bool _interactable = true;
    bool _isUnderPointer = false, _isPressed = false;
    Ref<Selectable> _cameFrom; // where Move last led here from
    Vector2 _wayBack;          // the direction that leads back to it
    double _pressShownUntil = 0;
    bool _isTinted = false; // its tint has been set at least once
    Color _from, _to;
    double _fadeStart = 0;
};
ENUM(Selectable::Transition);
ENUM(Selectable::Navigation);
