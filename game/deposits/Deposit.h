// One thing that lies buried. Every peer has the same list of them; what is seen and touched is a FreedDeposit.
#pragma once

#include "engine/objects/References.h"
#include "game/terrain/CarvePrimitive.h"

#include <vector>

class FreedDeposit;

enum class DepositState { Hidden, Exposed, Freed, Collected };

struct Deposit {
    int id = 0;
    int typeIndex = 0;     // in its field's AllTypes
    Vector3 localPosition; // in the terrain
    float scale = 1;
    DepositState state = DepositState::Hidden;
    bool grabbable = false; // it sticks out so far that a hand can pull it from the wall

    std::vector<CarvePrimitive> shape; // its body, in the terrain
    std::vector<CarvePrimitive> carve; // the hole that it leaves
    float boundRadius = 0;             // that holds the hole, round its position
    bool hasPocket = false;            // the hole is open from the start

    std::vector<Vector3> revealPoints, releasePoints; // around it and on it, where air is looked for
    Ref<FreedDeposit> object;                         // on the server, while it lies in the terrain

    const std::vector<CarvePrimitive>& Outside() const {
        return hasPocket ? carve : shape;
    } // towards the flesh
    bool IsInGround() const { return state < DepositState::Freed; }
    void Collect() {
        state = DepositState::Collected;
        grabbable = false;
        object = {};
        revealPoints = releasePoints = {};
    }
};
