// A part of a game object. Its hooks are called by the engine; a class overrides those it needs.
//
// - Awake: once, when the object comes to life, even for a disabled component.
// - OnEnable, OnDisable: whenever the component becomes active or inactive.
// - Start: once, before the first frame hook.
// - FixedUpdate (each physics step), Update, LateUpdate: while active.
// - OnDestroy: at the end, if Awake ran.
//
// A failing hook is logged and affects nothing else.
#pragma once

#include "engine/objects/Class.h"
#include "engine/objects/Object.h"
#include "engine/objects/References.h"

class Transform;
class Routine;
class RoutineHandle;

class Component : public Object {
public:
    ~Component() override;

    GameObject& gameObject;
    Transform& transform;

    static const Class& StaticClass();
    virtual const Class& GetClass() const { return StaticClass(); }

    bool IsEnabled() const { return _enabled; }
    void SetEnabled(bool enabled);
    bool IsActive() const { return _active; } // enabled, awake and on an active object

    // Runs a routine up to its first wait. It ends with this component, or when the object becomes inactive.
    RoutineHandle StartRoutine(Routine routine);
    void StopRoutines();

protected:
    Component();

    virtual void Awake() {}
    virtual void OnEnable() {}
    virtual void Start() {}
    virtual void FixedUpdate() {}
    virtual void Update() {}
    virtual void LateUpdate() {}
    virtual void OnDisable() {}
    virtual void OnDestroy() {}

    // For engine modules: the object is about to be destroyed and still counts as alive.
    virtual void OnDestroying() {}

private:
    friend class GameObject;
    friend class World;
    friend class Routines;
    friend class ObjectCopier;
    friend struct RoutineTask;

    int _routines = 0; // how many are running on this component
    bool _enabled = true;
    bool _active = false;
    bool _awake = false;
    bool _started = false;
    bool _ending = false; // OnDestroying has been called
};
