// A described value on which the layout depends. When it is set, the layout is redone before anyone reads a
// rectangle again. Where it doesn't convert to its value implicitly, use `*field`.
#pragma once

#include "engine/data/Type.h"

// For changes that no LayoutField notices.
void LayoutChanged();

template <class T>
class LayoutField {
public:
    LayoutField() = default;
    LayoutField(T value) : _value(std::move(value)) {}

    LayoutField& operator=(T value) {
        if (value == _value) return *this;
        _value = std::move(value);
        LayoutChanged();
        return *this;
    }
    operator const T&() const { return _value; }
    const T& operator*() const { return _value; }
    const T* operator->() const { return &_value; }

private:
    T _value{};
};

template <class T>
const Type& DescribeType(const LayoutField<T>*) {
    static_assert(sizeof(LayoutField<T>) == sizeof(T));
    return TypeOf<T>();
}
