/*
 * Keeps each class's table of network calls, writes calls and runs those that arrive. A call
 * travels as its component's number, its index in the table and its arguments, so both sides must
 * list the same calls in the same order. Functions that are sent register through Expect, and a
 * check at startup ends the program if one of them never got into a table.
 */
#include "engine/net/Call.h"

#include "engine/base/Log.h"
#include "engine/data/Wire.h"
#include "engine/net/NetworkComponent.h"
#include "engine/objects/Peer.h"

#include <cstdlib>

namespace {
// Refers to the slot itself, because the slot may still be null when Expect is called and be
// filled later.
struct Expected {
    const Call* const& slot;
    const char* function;
};
std::vector<Expected>& ExpectedCalls() {
    // Made on first use, since Expect is called while other files' static variables are
    // initialized.
    static std::vector<Expected> expected;
    return expected;
}

StartUp s_check(
    StartUp::Reset, "Network calls",
    [] {
        for (const Expected& each : ExpectedCalls()) {
            if (each.slot) continue;
            LogError(
                "[Call] a function is sent but stands in no class's table: {}. Name it with COMMAND(…) or "
                "RPC(…) in its class's COMPONENT_CLASS",
                each.function);
            std::abort();
        }
    },
    -1000);
}

bool CallTable::Expect(const Call* const& slot, const char* function) {
    ExpectedCalls().push_back({slot, function});
    // The value only serves to initialize CallSlot::expected.
    return true;
}

void Call::Write(WireWriter& writer, const NetworkComponent& component, const void* const* values) const {
    writer.Byte(component.Number());
    writer.Byte(index);
    for (size_t i = 0; i < arguments.size(); ++i) arguments[i]().Write(writer, values[i]);
}

// An error in the arguments is the sender's fault and has to reach the caller, so it leaves
// Peer::Run as text and is thrown again outside. Once isRead is set, a WireError stays with
// Peer::Run like the function's other errors.
void Call::Run(NetworkComponent& component, Connection& from, WireReader& reader) const {
    ArrivingCall arriving{from, reader};
    std::string malformed;
    Peer::Current().Run(name, &component, [&] {
        try {
            function(component, arriving);
        } catch (const WireError& error) {
            if (arriving.isRead) throw; // it is the function's own
            malformed = error.what();
        }
    });
    if (!malformed.empty()) throw WireError(fmt::format("{}: {}", name, malformed));
}

void ArrivingCall::FinishReading() {
    if (reader.Remaining())
        throw WireError(fmt::format("{} bytes are left after the arguments", reader.Remaining()));
    isRead = true;
}

CallTable& CallTable::Of(Class& type) {
    if (auto* present = type.FindExtension<CallTable>()) return const_cast<CallTable&>(*present);
    auto& table = type.Extension<CallTable>();
    // Copied once, when the table is made, so the base class's calls must be complete by then.
    // After three inherited calls, the class's own first one gets index 3.
    if (const CallTable* inherited = type.base ? Find(*type.base) : nullptr) table.calls = inherited->calls;
    return table;
}

const CallTable* CallTable::Find(const Class& type) {
    for (const Class* each = &type; each; each = each->base)
        if (auto* table = each->FindExtension<CallTable>()) return table;
    return nullptr;
}

void CallTable::Add(const Call*& slot, Call call) {
    // The index is one byte: the 256th call gets 255, and the next one ends the program.
    if (calls.size() > UINT8_MAX) {
        LogError("[Call] a class has more than 256 network calls; {} is too many", call.name);
        std::abort();
    }
    call.index = uint8_t(calls.size());
    slot = new Call(call); // lives as long as the class
    calls.push_back(slot);
}
