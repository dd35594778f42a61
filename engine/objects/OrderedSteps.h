// Lists to which functions add themselves, for orders that are specified in one place: the steps of a frame,
// a session, a night. The order never depends on the linker.
#pragma once

#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

template <class Function>
struct OrderedEntry {
    int order;
    const char* name;
    Function function;
    bool operator<(const OrderedEntry& other) const {
        return order != other.order ? order < other.order : std::strcmp(name, other.name) < 0;
    }
};
using OrderedStep = OrderedEntry<void (*)()>;

// `Step` is an enumeration that ends with Count. Statics add their functions before main(), so keep the list
// in a function.
template <class Step, class Function = void (*)()>
class OrderedSteps {
public:
    using Entry = OrderedEntry<Function>;

    void Add(Step step, Entry entry) {
        auto& list = _steps[size_t(step)];
        list.insert(std::upper_bound(list.begin(), list.end(), entry), entry);
    }
    const std::vector<Entry>& operator[](Step step) const { return _steps[size_t(step)]; }

private:
    std::array<std::vector<Entry>, size_t(Step::Count)> _steps;
};
