// How much of something each client can use. It refills constantly, and some can be saved up.
//
//     if (!ClientAllowance::Work().Take(sender)) return; // at the start of a command
//
// Usage stays with the client's address, so there is nothing to gain from leaving and rejoining. Friends who
// share an address don't hold each other up, since each has their own allowance.
#pragma once

#include "engine/objects/Object.h"

#include <string>
#include <vector>

class Connection;

class ClientAllowance {
public:
    ClientAllowance(double perSecond, double most) : _perSecond(perSecond), _most(most) {}

    // False if nothing is left. Taking more than is left works, but then it has to refill first.
    bool Take(const Connection& client, double amount = 1);

    // For everything that makes the server create, break or move a lot: each dig, hit and peel takes one.
    static ClientAllowance& Work();

private:
    struct Share {
        std::string address;
        Ref<const Connection> client; // null once it has left
        double left;
    };
    Share& ShareOf(const Connection& client);
    void Refill();

    double _perSecond, _most;
    double _refilledAt = 0;
    std::vector<Share> _shares;
};
