// Work that finished elsewhere gives its answers on the main thread, early in a frame, in the order they were
// asked for. Slow work doesn't hold up other owners', but answers to one owner never overtake each other.
#pragma once

#include "engine/base/Log.h"

#include <functional>
#include <vector>

class Component;

// `answer` runs in the first later frame in which `isDone` returns true, unless the owner is gone by then.
// Without an owner it always runs.
void ExpectAnswer(const Component* owner, std::function<bool()> isDone, std::function<void()> answer);

// Passes the data as it is now to `answer`, in a later frame. The data can be moved away. It is null if the
// buffer doesn't hold `count` elements from `first` on.
template <class T>
void ReadBack(const Component& owner, const std::vector<T>& buffer, size_t first, size_t count,
              std::type_identity_t<std::function<void(std::vector<T>* data)>> answer) {
    bool inside = first <= buffer.size() && count <= buffer.size() - first;
    auto data = inside ? std::make_shared<std::vector<T>>(buffer.begin() + ptrdiff_t(first),
                                                          buffer.begin() + ptrdiff_t(first + count))
                       : nullptr;
    ExpectAnswer(&owner, nullptr, [data, answer = std::move(answer)] { answer(data.get()); });
}

template <class T>
void ReadBack(const Component& owner, const std::vector<T>& buffer,
              std::type_identity_t<std::function<void(std::vector<T>* data)>> answer) {
    ReadBack<T>(owner, buffer, 0, buffer.size(), std::move(answer));
}
