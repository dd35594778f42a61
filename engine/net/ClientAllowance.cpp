#include "engine/net/ClientAllowance.h"

#include "engine/net/Connection.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"

#include <algorithm>

bool ClientAllowance::Take(const Connection& client, double amount) {
    if (client.IsLocal()) return true;
    Refill();
    Share& share = ShareOf(client);
    if (share.left <= 0) return false;
    share.left -= amount;
    return true;
}

void ClientAllowance::Refill() {
    double now = Time::Unscaled(), more = (now - _refilledAt) * _perSecond;
    _refilledAt = now;
    for (Share& share : _shares) share.left = std::min(_most, share.left + more);
    std::erase_if(_shares, [&](const Share& share) { return !share.client && share.left == _most; });
}

// A new client gets the smallest allowance that anybody from its address has left behind.
ClientAllowance::Share& ClientAllowance::ShareOf(const Connection& client) {
    Share* leftBehind = nullptr;
    for (Share& share : _shares) {
        if (share.client == &client) return share;
        if (!share.client && share.address == client.address &&
            (!leftBehind || share.left < leftBehind->left))
            leftBehind = &share;
    }
    if (!leftBehind) return _shares.emplace_back(client.address, client, _most);
    leftBehind->client = client;
    return *leftBehind;
}

// Hands and power tools strike up to three times a second. When a line that was almost given up as lost
// recovers, everything that was struck in the meantime arrives at once.
ClientAllowance& ClientAllowance::Work() {
    struct Work : ClientAllowance {
        Work() : ClientAllowance(5, 100) {}
    };
    static PeerLocal<Work> s_work;
    return *s_work;
}
