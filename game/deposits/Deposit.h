// One buried thing. Every peer has the same list of them; players see and touch a FreedDeposit.
#pragma once

#include "engine/objects/References.h"
#include "game/terrain/CarvePrimitive.h"

#include <vector>

class FreedDeposit;

enum class DepositState { Hidden, Exposed, Freed, Collected };

struct Deposit {
    int id = 0;
    int typeIndex = 0;     // in its field's AllTypes
    Vector3 localPosition; // in the terrain's space
    float scale = 1;
    DepositState state = DepositState::Hidden;
    bool grabbable = false; // it sticks out far enough to be pulled from the wall by hand

    std::vector<CarvePrimitive> shape; // its body, in the terrain's space
    std::vector<CarvePrimitive> carve; // the hole that it leaves
    float boundRadius = 0;             // encloses the hole, around its position
    bool hasPocket = false;            // the hole is open from the start

    std::vector<Vector3> revealPoints, releasePoints; // around it and on it, where the field checks for air
    Ref<FreedDeposit> object;                         // on the server, while it is in the terrain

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
