// Which screen shows which feed. All peers deal alike, because it depends only on the seed and on where the
// feeds and screens are.
#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "game/cameras/CctvFeed.h"
#include "game/cameras/CctvWall.h"

namespace {
constexpr size_t SpreadPasses = 20;
constexpr size_t Nobody = size_t(-1);

size_t Draw(Random& random, size_t count) { return size_t(random.Int(0, int(count))); }

struct Place {
    Renderer* screen;
    CctvFeed* feed;
    Vector3 at;
};

// How close the other screens with this feed would be to a place. `skip` leaves one other place out.
float Crowding(const std::vector<Place>& places, size_t place, const CctvFeed* feed, size_t skip = Nobody) {
    float sum = 0;
    for (size_t i = 0; i < places.size(); ++i)
        if (i != place && i != skip && places[i].feed == feed)
            sum += 1 / Max((places[i].at - places[place].at).SqrLength(), 1e-4f);
    return sum;
}

// Swaps feeds until the copies of each are far from each other.
void Spread(std::vector<Place>& places, Random& random) {
    for (size_t trial = 0; trial < SpreadPasses * places.size() * places.size(); ++trial) {
        size_t a = Draw(random, places.size()), b = Draw(random, places.size());
        CctvFeed *&one = places[a].feed, *&other = places[b].feed;
        if (one == other) continue;
        float before = Crowding(places, a, one) + Crowding(places, b, other);
        float after = Crowding(places, a, other, b) + Crowding(places, b, one, a);
        if (after < before) std::swap(one, other);
    }
}
}

void CctvWall::DealScreens() {
    std::vector<Renderer*> shown;
    for (size_t i = 0; i < screens.size(); ++i)
        if (screens[i])
            shown.push_back(screens[i].Get());
        else
            LogWarning("[CctvWall] '{}' screen slot {} is empty.", gameObject.name, i);
    if (shown.empty() || feeds.empty()) return;

    Random random{uint32_t(layoutSeed)};
    std::vector<Ref<CctvFeed>> order = feeds;
    Shuffle(order, random);
    Shuffle(shown, random);
    std::vector<Place> places;
    for (Renderer* screen : shown)
        places.push_back({screen, order[places.size() % order.size()].Get(), screen->WorldBounds().Center()});
    if (order.size() < places.size()) Spread(places, random);

    for (const Place& place : places) place.feed->AddScreen(place.screen);
    if (places.size() < feeds.size())
        LogWarning("[CctvWall] '{}' has {} feeds but only {} screens", gameObject.name, feeds.size(),
                   places.size());
}
