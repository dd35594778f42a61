// Knows which element is selected, and sends what pointers, keyboards and gamepads do to the elements
// concerned. A scene with a user interface has one.
#pragma once

#include "engine/ui/events/Handlers.h"

class InputModule;

class EventSystem : public Component {
    COMPONENT(EventSystem, Component);

public:
    bool sendsNavigation = true;   // Move, Submit and Cancel, see Navigates
    Ref<GameObject> firstSelected; // from the start, and again when the player moves with nothing selected

    static EventSystem* Current(); // the first active one, or null

    GameObject* Selected() const { return _selected.Get(); }
    void Select(GameObject* object); // null: nothing is selected any more

    InputModule* Module() const; // null while it is disabled
    bool Navigates() const;      // false while the player is choosing a new control for an action

    // Elements under a pixel, front-most first, on all canvases that accept pointers.
    void RaycastAll(Vector2 pixel, std::vector<UiHit>& hits) const;

protected:
    void OnEnable() override;
    void OnDisable() override;
    void Start() override;
    void Update() override;

private:
    Ref<GameObject> _selected;
    bool _isSelecting = false;
};

// Lets pointers reach its canvas's elements.
class GraphicRaycaster : public Component {
    COMPONENT(GraphicRaycaster, Component);

public:
    void Raycast(Vector2 pixel, std::vector<UiHit>& hits) const;
};
