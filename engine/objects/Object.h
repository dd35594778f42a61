// The base of game objects and components, and the handle with which others refer to them.
//
// A destroyed object is gone for everyone at once: every Ref to it becomes null. Its memory is kept until no
// running code can be inside it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <type_traits>

// Each object has a cell, which is reused after its end. A handle is valid while the cell still has its
// life's number.
struct LifeCell {
    uint64_t life = 0;
};

class Object {
public:
    virtual ~Object();
    Object(const Object&) = delete;

    // Unique for the peer's run. The low 8 bits vary.
    int32_t InstanceId() const { return _instanceId; }
    bool IsAlive() const { return _cell->life == _life; }

protected:
    Object();
    void EndLife(); // all handles become null

private:
    template <class T>
    friend class Ref;

    LifeCell* _cell;
    uint64_t _life;
    int32_t _instanceId;
};

// Thrown when an empty handle is used. It ends the hook that did so, not the program.
[[noreturn]] void ThrowMissingReference(const char* type);

// A handle to an object, a component or one of its interfaces. Copies are cheap; an empty one tests false.
template <class T>
class Ref {
public:
    Ref() = default;
    Ref(std::nullptr_t) {}
    Ref(T* target) : _target(target) {
        if (!target) return;
        const Object* object = AsObject(target);
        _cell = object->_cell;
        _life = object->_life;
        _instanceId = object->_instanceId;
    }
    Ref(T& target) : Ref(&target) {}
    template <class U>
    requires std::is_convertible_v<U*, T*> Ref(const Ref<U>& other) : Ref(static_cast<T*>(other.Get())) {}

    T* Get() const { return _target && _cell->life == _life ? _target : nullptr; }
    T* operator->() const {
        T* target = Get();
        if (!target) ThrowMissingReference(__PRETTY_FUNCTION__);
        return target;
    }
    T& operator*() const { return *operator->(); }
    explicit operator bool() const { return Get() != nullptr; }

    // Two handles are equal if they refer to the same object; those to destroyed objects are all null.
    bool operator==(const Ref& other) const { return Get() == other.Get(); }
    bool operator==(const T* other) const { return Get() == other; }
    bool operator==(std::nullptr_t) const { return !Get(); }

    // Stays the same after the object's end, so that it can be used as a key's hash.
    size_t Hash() const { return size_t(uint32_t(_instanceId)); }

private:
    static const Object* AsObject(const T* target) {
        if constexpr (std::is_base_of_v<Object, T>)
            return target;
        else
            return dynamic_cast<const Object*>(target);
    }

    T* _target = nullptr;
    LifeCell* _cell = nullptr;
    uint64_t _life = 0;
    int32_t _instanceId = 0;
};

template <class T>
struct std::hash<Ref<T>> {
    size_t operator()(const Ref<T>& ref) const { return ref.Hash(); }
};
