// Finds drones' routes through a FlightGrid: at a good height, away from walls, in long straight legs with round
// corners.
#pragma once

#include "game/flight/FlightGrid.h"

#include "engine/data/Type.h"

struct FlightStyle {
    float clearancePenalty = 2; // cost of crowded cubes
    float preferredFlightHeight = 3.5f, lowFlightPenalty = 3;
    float stringPullTolerance = 0.75f; // how far a shortcut may stray from the cubes it skips
    float heuristicWeight = 1.6f;      // above 1: quicker, but not always the best route
    int maxSearchNodes = 8000;
    int smoothPasses = 2;
    float snapSearchRadius = 4; // for starts and goals inside a wall
    RECORD(FlightStyle);
};

class FlightSearch {
public:
    // From the start to the goal, or to the nearest place that can be reached. False if there is no way at all.
    // `clearanceBelow` is the air that the drone's load needs below it, in metres.
    bool FindPath(const FlightGrid& grid, const FlightStyle& style, Vector3 from, Vector3 to,
                  std::vector<Vector3>& path, float clearanceBelow = 0);

private:
    struct Open {
        float priority;
        int cell;
        bool operator<(const Open& other) const { return priority > other.priority; } // the cheapest on top
    };
    bool Search(int start, int goal, bool& reached);
    bool Run(int start, int goal, int maxNodes);
    void Expand(int cell, int goal);
    void Push(int cell, int goal);
    float Priority(int cell, int goal) const;
    float StepCost(int cell) const;
    bool IsClear(Vector3 from, Vector3 to) const;
    bool KeepsShape(size_t anchor, size_t probe) const;
    void PullString(std::vector<Vector3>& path) const;
    void RoundCorners(std::vector<Vector3>& path) const;

    const FlightGrid* _grid = nullptr; // of the running search
    const FlightStyle* _style = nullptr;
    int _clearance = 0; // in cubes

    // For each cube, valid while its stamp is the running search's.
    std::vector<float> _cost;
    std::vector<int> _cameFrom, _stamp;
    int _search = 0;
    std::vector<Open> _open;
    std::vector<int> _cells; // the route
};
