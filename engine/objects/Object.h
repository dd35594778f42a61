// The base of game objects and components, and the handle that others keep of them.
//
// An object that was destroyed is gone for everyone at once: every Ref to it reads none. Its memory stays
// until no running code can be inside it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <type_traits>

// One cell an object, used again after its end. A handle is good while the cell still has its life's number.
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
    void EndLife(); // all handles read none from now on

private:
    template <class T>
    friend class Ref;

    LifeCell* _cell;
    uint64_t _life;
    int32_t _instanceId;
};

// What reading an empty handle throws. It costs the hook that did it, not the program.
[[noreturn]] void ThrowMissingReference(const char* type);

// A handle of an object, a component or an interface of one. Copies are cheap; an empty one tests false.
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

    // Two handles are equal when they read the same object; destroyed ones all read none.
    bool operator==(const Ref& other) const { return Get() == other.Get(); }
    bool operator==(const T* other) const { return Get() == other; }
    bool operator==(std::nullptr_t) const { return !Get(); }

    // Stays the same after the object's end, so that it can serve as a key's hash.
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
