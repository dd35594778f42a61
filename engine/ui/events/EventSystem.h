// Knows which element is selected, and hands what pointers, keyboards and gamepads do to the elements they
// mean. A scene with a user interface has one.
#pragma once

#include "engine/ui/events/Handlers.h"

class InputModule;

class EventSystem : public Component {
    COMPONENT(EventSystem, Component);

public:
    bool sendsNavigation = true;   // Move, Submit and Cancel, see Navigates
    Ref<GameObject> firstSelected; // from the start, and again when someone moves while nothing is selected

    static EventSystem* Current(); // the first active one, or none

    GameObject* Selected() const { return _selected.Get(); }
    void Select(GameObject* object); // none: nothing is selected any more

    InputModule* Module() const; // none while it is switched off
    bool Navigates() const;      // false while the player is choosing a new control for an action

    // Elements under a pixel, the front-most first, on all canvases that take pointers.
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

// Lets pointers reach the elements of its canvas.
class GraphicRaycaster : public Component {
    COMPONENT(GraphicRaycaster, Component);

public:
    void Raycast(Vector2 pixel, std::vector<UiHit>& hits) const;
};
