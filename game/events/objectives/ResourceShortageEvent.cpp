/*
 * Raises the price of one resource for a while and adds up the extra money it brings. There is no
 * target and no verdict; the event runs until its deadline. A set _resource marks an active
 * shortage, and most methods check or rely on it. The price itself is held by ResourcePricing on
 * each peer, so it has to be set and cleared along with the event's own state.
 */
#include "game/events/objectives/ResourceShortageEvent.h"

#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "game/daycycle/DayClock.h"
#include "game/economy/ResourcePricing.h"
#include "game/economy/ResourceTypeNames.h"
#include "game/events/EventHistory.h"
#include "game/words/LocalizationManager.h"
#include "game/words/Money.h"

COMPONENT_CLASS(ResourceShortageEvent) { FIELDS(multiplier, endAnnouncement); }

ResourceShortageEvent::ResourceShortageEvent() : ObjectiveEvent("Shortage") {
    windowMinutes = 120;
    beginAnnouncement = "ShortageBegin";
}

void ResourceShortageEvent::Awake() {
    Super::Awake();
    ResourcePricing::ServerBonusPaid().Add(this, [this](int cents) { CountBonus(cents); });
}

void ResourceShortageEvent::OnDestroy() {
    // The raised price would outlast this object. An event without a resource has set none, so it
    // leaves the pricing alone.
    if (_resource) ResourcePricing::Clear();
    Super::OnDestroy();
}

// The panel

std::string ResourceShortageEvent::ProgressText() const { return "+" + Money::Rounded(_bonusCents); }

std::vector<FormatArgument> ResourceShortageEvent::DescriptionExtraArgs() const {
    // The panel may ask before a resource is known, and there is nothing to name then.
    if (!_resource) return {};
    return {LocalizationManager::Get(ResourceTypeNames::NameKey(*_resource)),
            FormatValue(multiplier, "0.#", LocalizationManager::CurrentCulture())};
}

// The server

bool ResourceShortageEvent::ServerCanRun() const {
    enum { Late, NothingSold };
    // IsTooLate relies on the clock, so this check has to stay in front.
    if (!Clock()) {
        LogError("[ResourceShortageEvent] no DayClock on EventDirector");
        return false;
    }
    if (IsTooLate())
        return Refuse(Late, fmt::format("skipped, {}-minute window from {} runs past sleep hour",
                                        windowMinutes, DayClock::FormatTime(Now())));
    // OnServerBegin draws from this list, so an empty one must be refused here.
    return !EventHistory::SoldResources().empty() || Refuse(NothingSold, "skipped, nothing sold yet");
}

void ResourceShortageEvent::OnServerBegin() {
    const std::vector<ResourceType>& sold = EventHistory::SoldResources();
    _resource = sold[size_t(Dice().Int(0, int(sold.size())))];
    _bonusCents = 0;
    // The deadline and _resource both have to be set before ServerTellState, because WriteState
    // sends the one and dereferences the other.
    ServerSetDeadline();
    Boost();
    ServerTellState(true);
    LogInfo("[ResourceShortageEvent] {} pays x{} until {}.",
            TypeOf<ResourceType>().Names()[size_t(*_resource)], multiplier,
            DayClock::FormatTime(float(_deadlineMinutes)));
}

void ResourceShortageEvent::CountBonus(int cents) {
    // Bonuses paid while no shortage is on don't count.
    if (!NetworkServer::IsActive() || !_resource) return;
    _bonusCents = Money::Add(_bonusCents, cents);
    ServerTellState(true);
}

void ResourceShortageEvent::ServerTick() {
    if (!_resource) return;
    // Until the deadline, each tick offers the state for sending, which keeps the other peers'
    // countdowns in line.
    if (!DeadlineReached()) return ServerTellState(false);
    Announce(endAnnouncement);
    LogInfo("[ResourceShortageEvent] over, boost paid {} extra", Money::Exact(_bonusCents));
    ServerRequestEnd();
}

void ResourceShortageEvent::OnServerEnd() { ResourcePricing::Clear(); }

// Every peer shows the prices actually paid.

void ResourceShortageEvent::Boost() const { ResourcePricing::Set(*_resource, multiplier); }

void ResourceShortageEvent::OnEventStarted() {
    // OnEventMessage stores the resource but leaves the price alone while the event isn't running,
    // so the price is raised here.
    if (_resource) Boost(); // its message arrived first
    Super::OnEventStarted();
}

void ResourceShortageEvent::ForgetState() {
    ResourcePricing::Clear();
    // Without this, the next start would raise the price of the old resource before the new one is
    // known.
    _resource.reset();
    _bonusCents = 0;
}

// Needs a chosen resource. There is only one kind of message, so no leading byte tells them apart,
// and OnEventMessage must read the fields in this order.
void ResourceShortageEvent::WriteState(WireWriter& writer) const {
    writer.Byte(uint8_t(*_resource));
    writer.Float(multiplier);
    writer.Fixed32(uint32_t(_bonusCents));
    writer.Fixed32(uint32_t(_deadlineMinutes));
    writer.Float(ServerSecondsLeft());
}

void ResourceShortageEvent::OnEventMessage(WireReader& reader) {
    if (!NetworkServer::IsActive()) { // the host already knows
        _resource = ResourceType(reader.Byte());
        float boost = reader.Float();
        _bonusCents = int(reader.Fixed32());
        _deadlineMinutes = int(reader.Fixed32());
        _secondsRemaining = reader.Float();
        // Before the start only the values are kept; OnEventStarted then applies the boost. After
        // a stop, a late message can't raise the price again.
        if (IsRunning()) ResourcePricing::Set(*_resource, boost);
    }
    EventObjectives::RaiseChanged();
}
