// How much of something each client may use. It refills all the time, and some can be saved up.
//
//     if (!ClientAllowance::Work().Take(sender)) return; // at the beginning of a command
//
// What a client has used up stays with its address, so leaving and joining again gains nothing. Friends who share an
// address don't hold each other up: each has an allowance of their own.
#pragma once

#include "engine/objects/Object.h"

#include <string>
#include <vector>

class Connection;

class ClientAllowance {
public:
    ClientAllowance(double perSecond, double most) : _perSecond(perSecond), _most(most) {}

    // False if nothing is left. Taking more than is left is fine, but has to refill first.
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
