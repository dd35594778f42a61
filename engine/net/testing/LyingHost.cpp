#include "engine/net/testing/LyingHost.h"

#include "engine/math/Random.h"
#include "engine/net/ClientObjects.h"
#include "engine/net/NetworkComponent.h"
#include "engine/net/SessionMessages.h"

// A change of one component: some of its fields, or some of its lists.
static void Change(NetworkComponent& component, uint64_t fields, uint64_t lists,
                   std::span<const uint8_t> bytes) {
    WireWriter message;
    message.VarUint(component.NetId());
    message.VarUint(1ull << component.Number());
    message.VarUint(fields);
    if (!fields) message.VarUint(lists);
    message.Raw(bytes);
    message.Raw(std::vector<uint8_t>(64)); // no lists after the fields, however many bytes those took
    WireReader reader(message.bytes);
    ClientObjects::Receive(SessionMessage::State, reader);
}

void LyingHost::TellField(NetworkComponent& component, int field, const WireWriter& value) {
    Change(component, 1ull << field, 0, value.bytes);
}

void LyingHost::TellOf(NetworkComponent& component, Random& random) {
    constexpr int MostParts = 24, Tries = 6; // what the reader refuses is no value
    for (int i = 0; i < MostParts * Tries; ++i) {
        // Small numbers are often sizes and indices: the more of them, the more is taken for a value.
        std::vector<uint8_t> lies(size_t(random.Int(1, random.Int(2, 40))));
        float sense = random.Value();
        for (uint8_t& byte : lies) byte = uint8_t(random.Int(0, random.Value() < sense ? 12 : 256));
        for (bool isField : {true, false}) {
            try {
                Change(component, isField ? 1ull << i / Tries : 0, 1ull << i / Tries, lies);
            } catch (const std::exception&) {
            }
        }
    }
}
