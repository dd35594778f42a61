#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/testing/Bench.h"

namespace {
class Spinner : public Component {
    COMPONENT(Spinner, Component);
    float angle = 0;

protected:
    void Update() override { angle += 90 * Time::Delta(); }
};
COMPONENT_CLASS(Spinner) { FIELDS(angle); }

void UpdateObjects(benchmark::State& state) {
    Peer peer{{}};
    Peer::Scope scope(peer);
    for (int i = 0; i < 5000; ++i) {
        GameObject& object = GameObject::Create("object");
        object.Add<Spinner>();
        object.Add<Spinner>();
    }
    peer.Frame(0.02);
    for (auto _ : state) peer.Frame(0.02);
    AimForTime(state, 0.5);
}
BENCHMARK(UpdateObjects)->Name("a frame of 5,000 objects with 10,000 updating components");
}
