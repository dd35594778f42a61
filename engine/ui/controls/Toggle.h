// A switch: on or off.
#pragma once

#include "engine/ui/controls/Selectable.h"

class Toggle : public Selectable, public PointerClickHandler, public SubmitHandler {
    COMPONENT(Toggle, Selectable);

public:
    Ref<GameObject> mark; // shown while it is on
    Event<bool> changed;

    bool IsOn() const { return _isOn; }
    void SetOn(bool on);
    void SetOnSilently(bool on); // raises no event

    void OnPointerClick(PointerEvent& event) override;
    void OnSubmit(SubmitEvent& event) override;

protected:
    void OnEnable() override;

private:
    bool _isOn = false;
};
