/*
 * Carries data and one-byte control messages over the platform's packets for both ends. Receive
 * looks at the control channel first and then hands data to the derived class, channel by channel.
 * Closing is put off by a frame where possible.
 */
#include "game/hosting/transport/LegacyCommon.h"

#include "engine/base/Log.h"
#include "engine/objects/Routine.h"
#include "game/hosting/transport/VessaSteamworks.h"

#include <algorithm>

// Data uses channels 0 to size - 1, so with two entries in Channels the control channel is 2. Both
// ends need the same number of entries.
int LegacyCommon::InternalChannel() const { return int(_transport.Channels.size()); }

void LegacyCommon::SendInternal(uint64_t user, InternalMessages message) {
    uint8_t byte = message;
    _steam.SendPacket(user, {&byte, 1}, PlayersPlatform::PacketKind::Reliable, InternalChannel());
}

bool LegacyCommon::SendData(uint64_t user, std::span<const uint8_t> data, int channel) {
    // Channels beyond the list share its last kind: with two entries, channel 5 is sent as
    // Channels[1] but keeps its number. The list must not be empty.
    size_t kind = std::min(size_t(channel), _transport.Channels.size() - 1);
    return _steam.SendPacket(user, data, _transport.Channels[kind], channel);
}

// Data that came with an internal message waits for the next frame, as the message may have to be handled first.
void LegacyCommon::Receive() {
    while (auto packet = _steam.ReadPacket(InternalChannel())) {
        if (packet->bytes.size() == 1) return OnReceiveInternalData(packet->bytes[0], packet->from);
        LogWarning("Incorrect package length on internal channel.");
    }
    ReceiveChannels();
}

void LegacyCommon::ReceiveChannels() {
    for (int channel = 0; channel < InternalChannel(); ++channel)
        while (auto packet = _steam.ReadPacket(channel)) OnReceiveData(packet->bytes, packet->from, channel);
}

// Only a reference to the platform is held across the frame, so it must outlive the routine.
static Routine CloseSoon(PlayersPlatform& steam, uint64_t user) {
    co_await NextFrame{};
    steam.ClosePackets(user);
}

void LegacyCommon::WaitForClose(uint64_t user) {
    // An inactive transport gets no routine, so the close happens at once.
    if (_transport.IsActive())
        _transport.StartRoutine(CloseSoon(_steam, user));
    else
        _steam.ClosePackets(user);
}
