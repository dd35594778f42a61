// Work over the cells of a 3-D field, spread over the workers.
//
// A kernel is a struct: its members are its parameters and the fields it works on, and keep their values
// between calls; its call operator processes one cell.
//
//     struct Dig {
//         std::vector<float>* density;
//         Vector3Int size;
//         Vector3 center;
//         float radius = 0;
//         void operator()(Vector3Int cell) const;
//     };
//     _dig.radius = 0.6f;
//     RunKernel(_dig, min, max - min + one);
//     ReadBack(*this, _removed, [this](std::vector<int>* removed) { ... }); // Answers.h
//
// A call returns when all its cells are done, so kernels take effect in the order of the calls, and the data
// can be read at once. Within a call the order is undefined: a cell must not read what another one writes.
// Counters are whole numbers, increased with AddTo.
#pragma once

#include "engine/math/Vector.h"

#include <atomic>
#include <functional>

// Calls row(x, y, z, count) for each row of the region: the cells (x, y, z) to (x + count - 1, y, z).
void ForEachRow(Vector3Int min, Vector3Int size,
                const std::function<void(int x, int y, int z, int count)>& row);

// Calls the kernel for each of the size.x * size.y * size.z cells from `min` on.
template <class Kernel>
void RunKernel(const Kernel& kernel, Vector3Int min, Vector3Int size) {
    ForEachRow(min, size, [&](int x, int y, int z, int count) {
        for (int i = 0; i < count; ++i) kernel(Vector3Int{x + i, y, z});
    });
}

inline void AddTo(int& counter, int amount) {
    std::atomic_ref(counter).fetch_add(amount, std::memory_order_relaxed);
}

// Where kernels run: the processor. Read-backs are always supported.
struct ComputeDevice {
    std::string name, type, vendor, version;
    static const ComputeDevice& Get();
};
