// How each part of an animated thing is turned and moved from its rest, along the thing's own axes.
#pragma once

#include "engine/math/Quaternion.h"

#include <vector>

struct Pose {
    std::vector<Quaternion> turns;
    std::vector<Vector3> moves;

    explicit Pose(size_t parts = 0) : turns(parts), moves(parts) {}
};

// Several poses mixed by weight. Where a pose leaves a part alone, its weight counts for the part's rest.
class PoseMix {
public:
    void Reset(size_t parts) {
        _turns.assign(parts, {0, 0, 0, 0});
        _moves.assign(parts, {});
        _weights.assign(parts, 0);
    }
    void AddTurn(size_t part, Quaternion turn, float weight) {
        if (Dot(_turns[part], turn) < 0) weight = -weight; // the same rotation, the short way round
        Quaternion& sum = _turns[part];
        sum = {sum.x + turn.x * weight, sum.y + turn.y * weight, sum.z + turn.z * weight,
               sum.w + turn.w * weight};
        _weights[part] += Abs(weight);
    }
    void AddMove(size_t part, Vector3 move, float weight) { _moves[part] += move * weight; }

    void Finish(Pose& pose) {
        for (size_t part = 0; part < _turns.size(); ++part) {
            if (_weights[part] < 0.9999f) AddTurn(part, {}, 1 - _weights[part]);
            pose.turns[part] = _turns[part].Normalized();
            pose.moves[part] = _moves[part];
        }
    }

private:
    std::vector<Quaternion> _turns;
    std::vector<Vector3> _moves;
    std::vector<float> _weights;
};
