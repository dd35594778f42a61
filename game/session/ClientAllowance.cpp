#include "game/session/ClientAllowance.h"

#include "engine/math/Scalar.h"
#include "engine/net/Connection.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"

#include <algorithm>

bool ClientAllowance::Take(const Connection& client) {
    double now = Time::Unscaled();
    std::erase_if(_shares, [](const Share& each) { return !each.client; });
    auto share = std::ranges::find_if(_shares, [&](const Share& each) { return each.client == &client; });
    if (share == _shares.end()) share = _shares.insert(share, {client, _most, now});
    share->left = Min(_most, share->left + float(now - share->since) * _perSecond);
    share->since = now;
    if (share->left < 1) return false;
    share->left -= 1;
    return true;
}

// Hands and power tools strike up to three times a second. On a line that was silent until it almost counted as
// lost, all that they struck meanwhile arrives at once.
ClientAllowance& ClientAllowance::Work() {
    struct Work : ClientAllowance {
        Work() : ClientAllowance(10, 100) {}
    };
    static PeerLocal<Work> s_work;
    return *s_work;
}
