#include "engine/effects/InnerBox.h"

#include <algorithm>

const std::shared_ptr<Mesh>& InnerBox() {
    static const auto& box = *new std::shared_ptr<Mesh>([] {
        auto mesh = std::make_shared<Mesh>();
        for (int i = 0; i < 8; ++i)
            mesh->positions.push_back({i & 1 ? 0.5f : -0.5f, i & 2 ? 0.5f : -0.5f, i & 4 ? 0.5f : -0.5f});
        // Each side, as seen from the middle of the box.
        for (int axis = 0; axis < 3; ++axis)
            for (int far = 0; far < 2; ++far) {
                uint32_t a = 1u << (axis + 1) % 3, b = 1u << (axis + 2) % 3, from = uint32_t(far) << axis;
                if (far) std::swap(a, b);
                for (uint32_t corner : {from, from + a, from + a + b, from, from + a + b, from + b})
                    mesh->indices.push_back(corner);
            }
        mesh->Changed();
        return mesh;
    }());
    return box;
}
