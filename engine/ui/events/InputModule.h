// Reads the devices for the event system: every mouse and touch screen is a pointer, and the actions Move,
// Submit and Cancel from content/Input/Interface.json work without one.
#pragma once

#include "engine/input/ActionSet.h"
#include "engine/ui/events/EventSystem.h"

#include <memory>

class InputModule : public Component {
    COMPONENT(InputModule, Component);

public:
    InputModule();
    ~InputModule() override;

    // Available from Awake on.
    InputAction* move = nullptr;
    InputAction* submit = nullptr;
    InputAction* cancel = nullptr;

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;

private:
    friend class EventSystem;
    struct Pointer;

    void Process(EventSystem& system);
    void ProcessPointer(EventSystem& system, Pointer& pointer);
    void ProcessNavigation(EventSystem& system);

    std::unique_ptr<ActionSet> _actions;
    std::vector<std::shared_ptr<Pointer>> _pointers;
    double _nextMove = 0; // when a held direction counts again
    double _heldAt = 0;   // the last time that it was tilted far enough
    int _heldDirection = -1;
};
