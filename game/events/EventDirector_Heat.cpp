/*
 * Starts an event out of turn when agitation is full, with the warnings and the cooling that go
 * with it. TryHeatEvent gathers what could run now, draws one from a saved bag of ids and hands it
 * to TryBegin as a forced slot marked fromHeat. The lead-in of that slot waits on Telegraph, which
 * speaks through Warn, and later on Lurch. CoolAfterHeatRun brings the agitation down once the
 * event has ended. The bag, the ids already dealt and the last id are kept in EventHistory.
 */
#include "engine/base/Log.h"
#include "engine/math/Scalar.h"
#include "engine/objects/Time.h"
#include "game/agitation/AgitationManager.h"
#include "game/broadcast/PADirector.h"
#include "game/broadcast/PAHistory.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/effects/ShuffleBag.h"
#include "game/events/EventDirector.h"
#include "game/events/EventHistory.h"
#include "game/events/heat/CreatureWarningDirector.h"

#include <algorithm>

static bool Contains(const auto& list, const auto& value) {
    return std::find(list.begin(), list.end(), value) != list.end();
}

// When the egg has had enough

void EventDirector::TryHeatEvent() {
    if (!heatTriggersEvents || !AgitationManager::IsFull()) {
        _warnedNoHeatEvent = false;
        return;
    }
    // One heat event at a time: its bit in _heatMask stays set until EndOne clears it. If the
    // agitation is still full on a later tick, that one tries again.
    if (_leadIn.IsRunning() || _heatMask || !InEventHours(dayClock->InGameMinutes())) return;

    int day = CurrentDay();
    std::vector<int> candidates = HeatCandidates(day);
    if (candidates.empty()) {
        if (!_warnedNoHeatEvent) LogWarning("[Events] heat at max, no event eligible as shake consequence");
        _warnedNoHeatEvent = true;
        return;
    }
    _warnedNoHeatEvent = false;
    int index = TakeFromHeatBag(day, candidates);
    // The bag may hold nothing that fits right now, for instance when its last id is that of a
    // running event. The weighted list then decides, and the bag stays as it is.
    if (index < 0) index = candidates[size_t(Dice().Int(0, int(candidates.size())))];
    EventHistory::Current().lastHeatEventId = At(index)->EventId();
    TryBegin({.minute = RoundToInt(dayClock->InGameMinutes()), .index = index, .fromHeat = true}, true);
}

// Each is in the list as many times as its weight says. An event that can't begin now would leave the egg only shaking.
std::vector<int> EventDirector::HeatCandidates(int day) const {
    std::vector<int> fitting;
    for (int i = 0; i < Count(); ++i)
        if (IsHeatEligible(i) && day >= At(i)->minDay && !IsRunning(i) && At(i)->ServerCanRun() &&
            FindBadCompany(*At(i)).empty())
            fitting.push_back(i);
    if (fitting.size() > 1)
        std::erase_if(fitting,
                      [this](int i) { return At(i)->EventId() == EventHistory::Current().lastHeatEventId; });
    std::vector<int> candidates;
    // Weights 3 and 0.2 give three entries and one, since the count is rounded but at least 1, so
    // the first event has three chances in four.
    for (int i : fitting)
        candidates.insert(candidates.end(), size_t(std::max(1, RoundToInt(At(i)->weight))), i);
    return candidates;
}

// Lasting conditions alone; whether the event can run this minute is up to HeatCandidates. The
// null check also has to catch the index -1 that TakeFromHeatBag passes for an id without an
// event.
bool EventDirector::IsHeatEligible(int index) const {
    const WorldEvent* event = At(index);
    return event && event->shakeConsequence && event->weight > 0 &&
           (!BreakManager::IsChill() || event->RunsInChill());
}

// The bag that decides which event comes. It is saved, so it holds ids.

int EventDirector::TakeFromHeatBag(int day, const std::vector<int>& candidates) {
    EventHistorySaveData& history = EventHistory::Current();
    auto indexOf = [this](const std::string& id) {
        const WorldEvent* event = FindEvent(id);
        return event ? IndexOf(*event) : -1;
    };
    std::erase_if(history.heatBag, [&](const std::string& id) { return !IsHeatEligible(indexOf(id)); });
    history.heatBag.empty() ? RefillHeatBag(day) : AddUnlockedToHeatBag(day);

    // Drawn from the back. An id that doesn't fit now keeps its place for a later draw: with B, A,
    // C in the bag and C running, A is dealt while B and C remain.
    for (size_t i = history.heatBag.size(); i-- > 0;) {
        std::string id = history.heatBag[i];
        int index = indexOf(id);
        if (!Contains(candidates, index)) continue;
        history.heatBag.erase(history.heatBag.begin() + ptrdiff_t(i));
        history.heatBagDealt.push_back(id);
        return index;
    }
    return -1;
}

void EventDirector::AddUnlockedToHeatBag(int day) {
    EventHistorySaveData& history = EventHistory::Current();
    Random& random = Dice();
    for (int i = 0; i < Count(); ++i) {
        if (!IsHeatEligible(i) || day < At(i)->minDay) continue;
        const std::string& id = At(i)->EventId();
        // An id that was dealt in this round isn't new, so a used-up event waits for the next
        // refill.
        if (Contains(history.heatBag, id) || Contains(history.heatBagDealt, id)) continue;
        // The bound of size + 1 lets a copy land behind the last id too, in the place that is
        // drawn first. Three ids leave four places, 0 to 3.
        for (int copies = At(i)->RollBagCopies(); copies > 0; --copies)
            history.heatBag.insert(history.heatBag.begin() + random.Int(0, int(history.heatBag.size()) + 1),
                                   id);
    }
}

void EventDirector::RefillHeatBag(int day) {
    EventHistorySaveData& history = EventHistory::Current();
    history.heatBagDealt.clear();
    for (int i = 0; i < Count(); ++i)
        if (IsHeatEligible(i) && day >= At(i)->minDay)
            history.heatBag.insert(history.heatBag.end(), size_t(At(i)->RollBagCopies()), At(i)->EventId());
    ShuffleBag(history.heatBag, history.lastHeatEventId);
}

// What the crew notices of it

Routine EventDirector::Telegraph(Slot slot) {
    EggShakeEvent* shake = EggShakeEvent::Instance();
    if (!shake) co_return;
    Send<&EventDirector::RpcShake>(EggShakeEvent::Severity::Telegraph);
    RaiseAlarm(slot.index);
    co_await shake->ServerTelegraphDamage();
    constexpr double AfterOthers = 25; // it lets them finish
    if (slot.fromHeat && !slot.debug && PAHistory::TimesSaid("HeatMaxed") == 0)
        co_await Warn("HeatMaxed", AfterOthers);
    co_await Warn(At(slot.index)->telegraphMessageKey);
}

// Until the last word has been spoken, so that there is time to act on it
Routine EventDirector::Warn(std::string announcement, double mostSeconds) {
    Ref<PADirector> announcer = PADirector::Instance();
    if (announcement.empty() || !announcer) co_return;
    announcer->ServerAnnounce(announcement);
    // The deadline is worked out once, as the lambda is made: from second 100 with 25 allowed, the
    // wait ends at about 125 at the latest. An announcer that disappears meanwhile counts as
    // finished.
    co_await Until{[=, latest = Time::Now() + mostSeconds] {
        bool isSaid =
            !announcer || (announcer->ServerPendingCount() == 0 && announcer->ServerQuietSeconds() >= 0);
        return isSaid || Time::Now() >= latest;
    }};
}

Routine EventDirector::Lurch() {
    EggShakeEvent* shake = EggShakeEvent::Instance();
    if (!shake) co_return;
    Send<&EventDirector::RpcShake>(EggShakeEvent::Severity::Lurch);
    shake->ServerLurch();
    if (lurchToEventDelay > 0) co_await Seconds{lurchToEventDelay};
}

void EventDirector::RpcShake(EggShakeEvent::Severity severity) {
    if (EggShakeEvent* shake = EggShakeEvent::Instance()) shake->Play(severity);
}

// The egg has responded, so it calms down.
void EventDirector::CoolAfterHeatRun() {
    AgitationManager* agitation = AgitationManager::Instance();
    if (!agitation) return;
    // This can lower the agitation but not raise it: with heatAfterEvent 0.3 and a maximum of 100,
    // 100 becomes 30 and 20 stays 20. If it stayed full, the next tick could start another event,
    // as EndOne has already cleared the heat bit.
    float most = heatAfterEvent * agitation->MaxAgitation();
    if (agitation->Agitation() > most) agitation->SetAgitation(most);
    if (CreatureWarningDirector* warnings = CreatureWarningDirector::Instance()) warnings->ServerResetCycle();
    agitation->ServerCoolField(heatFieldAfterEvent);
}
