// Tells a machine what enters a trigger on one of its children.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Event.h"
#include "engine/physics/Listeners.h"

class CollisionEventForwarder : public Component, public TriggerListener {
    COMPONENT(CollisionEventForwarder, Component);

public:
    Event<Collider&> OnTriggerEnterEvent, OnTriggerStayEvent, OnTriggerExitEvent;

protected:
    void OnTriggerEnter(Collider& other) override { OnTriggerEnterEvent.Raise(other); }
    void OnTriggerStay(Collider& other) override { OnTriggerStayEvent.Raise(other); }
    void OnTriggerExit(Collider& other) override { OnTriggerExitEvent.Raise(other); }
};
