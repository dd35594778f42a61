#include "game/events/WorldEvent.h"

#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/math/Scalar.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/agitation/EggHealDirector.h"
#include "game/broadcast/music/MusicDirector.h"
#include "game/events/EventDirector.h"

DESCRIBE_ENUM(WorldEvent::HealMoment, Never, AtStart, AtEnd, EventChooses)

COMPONENT_CLASS(WorldEvent) {
    FIELDS(idOverride, schedulable, shakeConsequence, telegraphShake, dayEvent, healsHotSpots,
           healOnlyWhenHeatTriggered, telegraphMessageKey, raisesAlarm, alarmDuration, tenseMusic, minDay,
           weight, cooldownDays, earliestHour, latestHour, requiresWorkPhase, minPlayers, canOverlap,
           canBeOverlapped);
}

void WorldEvent::Awake() {
    _id = idOverride.empty() ? GetClass().name : idOverride;
    if (latestHour < earliestHour && !dayEvent)
        LogError("[Events] '{}' has Latest Hour {} before Earliest Hour {}", _id, latestHour, earliestHour);
}

int WorldEvent::RollBagCopies() const {
    int whole = FloorToInt(weight);
    return whole + (Dice().Value() < weight - float(whole) ? 1 : 0);
}

void WorldEvent::Run(const char* hook, const std::function<void()>& function) {
    Peer::Current().Run(hook, this, function);
}

// For the director

void WorldEvent::ServerBegin(bool fromShake) {
    _fromShake = fromShake;
    Run("OnServerBegin", [this] { OnServerBegin(); });
    if (healsHotSpots == HealMoment::AtStart) ServerCloseHotSpots();
}

void WorldEvent::ServerResume() {
    _fromShake = false;
    Run("OnServerResume", [this] { OnServerResume(); });
}

void WorldEvent::ServerEnd() {
    if (healsHotSpots == HealMoment::AtEnd) ServerCloseHotSpots();
    Run("OnServerEnd", [this] { OnServerEnd(); });
}

void WorldEvent::ApplyLocalState(bool running) {
    if (_running == running) return;
    _running = running;
    if (tenseMusic) MusicDirector::SetTense(*this, running);
    Run(running ? "OnEventStarted" : "OnEventStopped",
        [this] { _running ? OnEventStarted() : OnEventStopped(); });
}

void WorldEvent::ReceiveMessage(std::span<const uint8_t> payload) {
    WireReader reader(payload);
    OnEventMessage(reader);
}

void WorldEvent::ReceiveClientMessage(Connection& sender, std::span<const uint8_t> payload) {
    WireReader reader(payload);
    try {
        OnClientMessage(sender, reader);
    } catch (const WireError& error) {
        LogWarning("[Events] dropped a message to '{}': {}", _id, error.what());
    }
}

// For events

static std::vector<uint8_t> Written(const std::function<void(WireWriter&)>& write) {
    WireWriter writer;
    write(writer);
    return std::move(writer.bytes);
}

void WorldEvent::ServerBroadcast(const Write& write) {
    if (!NetworkServer::IsActive()) return;
    if (EventDirector* director = EventDirector::Instance())
        director->ServerBroadcast(*this, Written(write));
    else
        LogError("[Events] '{}' broadcast with no EventDirector in the scene.", _id);
}

void WorldEvent::ServerSendTo(Connection& client, const Write& write) {
    if (!NetworkServer::IsActive()) return;
    if (EventDirector* director = EventDirector::Instance())
        director->ServerSendTo(*this, Written(write), client);
    else
        LogError("[Events] '{}' replayed with no EventDirector in the scene.", _id);
}

void WorldEvent::ClientSend(const Write& write) {
    if (EventDirector* director = EventDirector::Instance())
        director->ClientSend(*this, Written(write));
    else
        LogError("[Events] '{}' sent to server with no EventDirector in the scene.", _id);
}

void WorldEvent::ServerRequestEnd() {
    EventDirector* director = EventDirector::Instance();
    if (director && NetworkServer::IsActive()) director->ServerEnd(*this);
}

void WorldEvent::ServerCloseHotSpots() {
    if (healOnlyWhenHeatTriggered && !_fromShake) return;
    if (EggHealDirector* healer = EggHealDirector::Instance())
        healer->ServerCloseHotSpotsNow();
    else
        LogError("[{}] closes hot spots but no EggHealDirector in scene", gameObject.name);
}
