// A point where pieces of scaffolding can meet: there is one every 1.5 m along each axis.
#pragma once

#include "engine/math/Vector.h"

#include <string>

struct ConnectionPointId {
    static constexpr float Step = 1.5f; // metres

    int32_t columnX = 0, heightIndex = 0, columnZ = 0;

    constexpr bool operator==(const ConnectionPointId&) const = default;
    constexpr Vector3 WorldPosition() const { // relative to the grid's origin
        return Vector3{float(columnX), float(heightIndex), float(columnZ)} * Step;
    }
    std::string ToString() const {
        return "CP(" + std::to_string(columnX) + "," + std::to_string(heightIndex) + "," +
               std::to_string(columnZ) + ")";
    }
};

template <>
struct std::hash<ConnectionPointId> {
    size_t operator()(const ConnectionPointId& point) const {
        return uint32_t(point.columnX) * 73856093u ^ uint32_t(point.heightIndex) * 19349663u ^
               uint32_t(point.columnZ) * 83492791u;
    }
};
