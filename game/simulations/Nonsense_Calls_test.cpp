// Whatever a host calls, its guests play on. Each call of each class is made with the worst arguments that it can
// carry. EGGSHIFT_SEED=2 tries other values, and EGGSHIFT_TELL=1 prints which call is being made.
#include "engine/data/Wire.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/testing/LyingHost.h"
#include "engine/objects/GameObject.h"
#include "game/player/Player.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>
#include <set>

namespace {

class Liar {
public:
    explicit Liar(uint64_t seed) : _random(seed) {}

    void Tell(NetworkComponent& component, const Call& call) {
        for (bool toComponents : {true, false}) { // only its class knows what a reference refers to
            _toComponents = toComponents;
            WireWriter arguments;
            for (const auto& type : call.arguments) Write(arguments, type());
            try {
                return LyingHost::MakeCall(component, call, arguments);
            } catch (const WireError&) {
            }
        }
    }

private:
    template <class T>
    T Pick(std::initializer_list<T> values) {
        return values.begin()[_random.Int(0, int(values.size()))];
    }
    float Number() { return Pick({0.0f, -1.0f, 3.0f, 1e9f, 1e15f, -1e15f, 1e-15f, 1e9f}); }
    uint32_t SomeObject() {
        const auto& all = NetworkClient::Spawned();
        return _random.Value() < 0.2f ? 0 : std::next(all.begin(), _random.Int(0, int(all.size())))->first;
    }

    void Write(WireWriter& writer, const Type& type) {
        for (const Type::Field& field : type.Fields()) Write(writer, field.type());
        if (!type.Fields().empty()) return;
        if (type.Names().empty()) return WritePlain(writer, type.name);
        int number = _random.Int(0, int(type.Names().size()));
        type.size == 1 ? writer.Byte(uint8_t(number)) : writer.VarInt(number);
    }

    void WritePlain(WireWriter& writer, std::string_view name) {
        constexpr std::string_view list = "list of ";
        static const std::set<std::string_view> plain{"byte", "int",     "uint",      "float",
                                                      "text", "Vector3", "Quaternion"};
        if (name.starts_with(list)) {
            name.remove_prefix(list.size());
            int count = plain.contains(name) ? Pick({0, 1, 5, 1000}) : 0;
            writer.Count(size_t(count));
            for (int i = 0; i < count; ++i) WritePlain(writer, name);
        } else if (name == "bool" || name == "byte") {
            writer.Byte(Pick<uint8_t>({0, 1, 2, 255}));
        } else if (name == "uint16") {
            writer.Fixed16(Pick<uint16_t>({0, 1, UINT16_MAX}));
        } else if (name == "int" || name == "int64") {
            writer.VarInt(Pick({0, 1, -1, 60, INT32_MAX, INT32_MIN}));
        } else if (name == "uint") {
            writer.VarUint(SomeObject());
        } else if (name == "uint64") {
            writer.VarUint(Pick<uint64_t>({0, 1, UINT64_MAX}));
        } else if (name == "double") {
            writer.Double(double(Number()));
        } else if (name == "text") {
            writer.Text(std::string(size_t(Pick({0, 1, 2000})), Pick({'x', ' ', '\n'})));
        } else if (name == "reference") {
            writer.Fixed32(SomeObject());
            if (_toComponents) writer.Byte(Pick<uint8_t>({0, 1, 2}));
        } else {
            int numbers = name == "float" ? 1 : name == "Vector2" ? 2 : name == "Vector3" ? 3 : 4;
            for (; numbers > 0; --numbers) writer.Float(Number());
        }
    }

    Random _random;
    bool _toComponents = true;
};

std::vector<Ref<NetworkComponent>> OneOfEachClass() {
    std::vector<Ref<NetworkComponent>> one;
    std::set<std::string> there;
    for (const auto& [id, identity] : NetworkClient::Spawned())
        for (const auto& component : identity->Components())
            if (component && there.insert(component->GetClass().name).second) one.push_back(component);
    return one;
}
}

TEST_CASE("a guest plays on, whatever its host calls" * doctest::test_suite("nonsense")) {
    PlayerCrew crew(2);
    PlayingMember& guest = crew[1];
    crew.AwaitWorlds();
    crew.Host().Do(&SpawnOneOfEach);
    crew.Run(0.5);

    const char *seed = std::getenv("EGGSHIFT_SEED"), *tells = std::getenv("EGGSHIFT_TELL");
    Liar liar(seed ? uint64_t(std::atoi(seed)) : 1);
    int calls = 0;
    for (const Ref<NetworkComponent>& component : guest.Do(&OneOfEachClass)) {
        const CallTable* table = component ? CallTable::Find(component->GetClass()) : nullptr;
        if (!table) continue;
        for (const Call* call : table->calls) {
            constexpr int Times = 5, CallsInFrame = 20;
            if (call->kind == Call::Command) continue;
            if (tells) fmt::print(stderr, "{}\n", call->name);
            for (int i = 0; i < Times; ++i)
                guest.Do([&] {
                    if (component)
                        component->Identity().gameObject.SetActive(i % 2 == 0); // a host can do that, too
                    if (component) liar.Tell(*component, *call);
                });
            if (++calls % CallsInFrame == 0) guest.Frame(0.02);
        }
    }
    CHECK(calls > 200);
    crew.Run(0.1);
    CHECK(guest.HasWorld());
}
