// How much of something each client may have. It fills up again all the while, and some may be saved up.
//
//     if (!ClientAllowance::Work().Take(sender)) return; // at the beginning of a command
#pragma once

#include "engine/objects/Object.h"

#include <vector>

class Connection;

class ClientAllowance {
public:
    ClientAllowance(float perSecond, float most) : _perSecond(perSecond), _most(most) {}

    bool Take(const Connection& client); // whether there was one left

    // One for all that makes the host create, break or move much: every dig, hit and peel.
    static ClientAllowance& Work();

private:
    struct Share {
        Ref<const Connection> client;
        float left;
        double since;
    };

    float _perSecond, _most;
    std::vector<Share> _shares;
};
