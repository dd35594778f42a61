// A drone's route, and the point that runs ahead on it for the drone to follow.
#pragma once

#include "engine/math/Vector.h"

#include <vector>

class FlightRoute {
public:
    bool IsEmpty() const { return _length <= 1e-4f; }
    float Length() const { return _length; }
    void Clear() { *this = {}; }

    // A new route continues from where the old one's leader was, if it leads through there.
    void Set(std::vector<Vector3> points, Vector3 drone);
    Vector3 At(float distance) const;
    float Project(Vector3 place) const; // how far along the route its nearest point is

    // The leader speeds up, brakes for the end, and waits for the drone. Returns the place to follow.
    Vector3 Lead(Vector3 drone, float topSpeed, float acceleration, float leash, float seconds);
    bool IsAtEnd() const { return _leader >= _length - 0.001f; }
    void Stop() { _leaderSpeed = 0; }

private:
    std::vector<Vector3> _points;
    std::vector<float> _distances; // along the route, of each point
    float _length = 0, _leader = 0, _leaderSpeed = 0;
};
