#include "engine/net/testing/LyingHost.h"

#include "engine/math/Random.h"
#include "engine/net/ClientObjects.h"
#include "engine/net/NetworkReferences.h"
#include "engine/net/NetworkTemplates.h"
#include "engine/net/SessionMessages.h"
#include "engine/net/testing/Insides.h"

// A change to one component: to some of its fields, or some of its lists.
static void Change(NetworkComponent& component, uint64_t fields, uint64_t lists,
                   std::span<const uint8_t> bytes) {
    WireWriter message;
    message.VarUint(component.NetId());
    message.VarUint(1ull << component.Number());
    message.VarUint(fields);
    if (!fields) message.VarUint(lists);
    message.Raw(bytes);
    message.Raw(std::vector<uint8_t>(64)); // no lists after the fields, however many bytes the fields took
    WireReader reader(message.bytes);
    ClientObjects::Receive(SessionMessage::State, reader);
}

void LyingHost::TellField(NetworkComponent& component, int field, const WireWriter& value) {
    Change(component, 1ull << field, 0, value.bytes);
}

void LyingHost::TellOf(NetworkComponent& component, Random& random) {
    constexpr int MostParts = 24, Tries = 6; // anything that the reader refuses isn't a value
    for (int i = 0; i < MostParts * Tries; ++i) {
        // Small numbers are often sizes and indices: with more of them, more bytes pass as a value.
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

// A field can hold one number or a record of several; the rest of it reads as zeros and empty lists.
void LyingHost::TellNumber(NetworkComponent& component, int whole, float real) {
    constexpr int MostNumbers = 4;
    Ref<NetworkComponent> told = component; // hooks can destroy it
    for (bool isWhole : {true, false})
        for (size_t field = 0; told && field < ((*told).*Open(Fields())).size(); ++field) {
            WireWriter numbers;
            for (int count = 0; told && count < MostNumbers; ++count) {
                isWhole ? numbers.VarInt(whole) : numbers.Float(real);
                try {
                    TellField(*told, int(field), numbers);
                } catch (const WireError&) { // it holds something else
                }
            }
        }
}

void LyingHost::TellLists(NetworkComponent& component) {
    constexpr int Times = 20;
    Ref<NetworkComponent> told = component;
    for (size_t list = 0; told && list < ((*told).*Open(Collections())).size(); ++list) {
        WireWriter contents;
        (((*told).*Open(Collections()))[list]->*Open(WriteContents()))(contents);
        WireReader items(contents.bytes);
        bool isEmpty = items.VarUint() < 2;
        std::vector<uint8_t> more{1, uint8_t(SyncChange::Add)}, none{1, uint8_t(SyncChange::Clear)};
        more.insert(more.end(), contents.bytes.end() - ptrdiff_t(items.Remaining()), contents.bytes.end());
        for (int i = 0; told && !isEmpty && i < Times; ++i) Change(*told, 0, 1ull << list, more);
        if (told) Change(*told, 0, 1ull << list, none);
    }
}

void LyingHost::MakeCall(NetworkComponent& component, std::string_view name, const WireWriter& arguments) {
    for (const ::Call* call : CallTable::Find(component.GetClass())->calls)
        if (call->name == name) return MakeCall(component, *call, arguments);
    throw std::logic_error("there is no such call");
}

void LyingHost::MakeCall(NetworkComponent& component, const ::Call& call, const WireWriter& arguments) {
    WireWriter message;
    message.VarUint(component.NetId());
    message.Byte(component.Number());
    message.Byte(call.index);
    message.Raw(arguments.bytes);
    WireReader reader(message.bytes, &NetworkReferences());
    ClientObjects::Receive(SessionMessage::Call, reader);
}

void LyingHost::WriteSpawn(WireWriter& message, uint32_t netId, const GameObject& original, bool owned) {
    message.VarUint(netId);
    for (bool flag : {owned, false}) message.Bool(flag); // the second: a player
    message.Fixed64(0);
    message.Fixed32(NetworkTemplates::IdOf(original));
    for (float number : {0, 1, 0, 0, 0, 0, 1, 1, 1, 1}) message.Float(number); // its pose and scale
    message.VarUint(1);                                                        // no state
}
