// Lists of functions that enter themselves, for orders that are written down in one place: the steps of a frame,
// of a session, of a night. The order never depends on the linker.
#pragma once

#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

struct OrderedStep {
    int order;
    const char* name;
    void (*function)();
    bool operator<(const OrderedStep& other) const {
        return order != other.order ? order < other.order : std::strcmp(name, other.name) < 0;
    }
};

// `Step` is an enumeration that ends with Count. Statics enter their functions before main(): keep the list
// in a function.
template <class Step>
class OrderedSteps {
public:
    void Add(Step step, OrderedStep entry) {
        auto& list = _steps[size_t(step)];
        list.insert(std::upper_bound(list.begin(), list.end(), entry), entry);
    }
    const std::vector<OrderedStep>& operator[](Step step) const { return _steps[size_t(step)]; }

private:
    std::array<std::vector<OrderedStep>, size_t(Step::Count)> _steps;
};
