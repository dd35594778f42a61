#include "game/events/treats/EggSkinEvent.h"

#include "engine/base/Log.h"
#include "engine/render/Texture.h"
#include "game/events/EventDirector.h"
#include "game/events/EventHistory.h"
#include "game/events/treats/Leftovers.h"
#include "game/shell/EggSkin.h"

COMPONENT_CLASS(EggSkinEvent) { FIELDS(skin, texture, holiday, beginAnnouncement); }

enum CostumeMessage : uint8_t { Undress, StayDressed };

void EggSkinEvent::Awake() {
    Super::Awake();
    if (!skin) LogError("[EggSkinEvent] '{}': 'skin' is not assigned", EventId());
    if (!texture) LogError("[EggSkinEvent] '{}': 'texture' is not assigned", EventId());
    BreakManager::ServerOnNightfall().Add(this, [this] {
        if (_removalPending) ServerUndress();
    });
}

bool EggSkinEvent::IsWorn() const { return skin && texture && skin->Worn() == texture; }
bool EggSkinEvent::ServerCanRun() const { return !IsWorn(); }

bool EggSkinEvent::IsHolidayToday() const {
    return holiday != Holiday::None && Season::IsKnown() && Season::IsOneDay() &&
           Season::Current() == holiday && EventDirector::IsHolidayDay();
}

void EggSkinEvent::OnServerBegin() {
    _removalPending = false;
    LogInfo("[EggSkinEvent] '{}': skin applied", EventId());
    if (IsHolidayToday()) EventHistory::Record(Season::OneDayHistoryId(), EventDirector::CurrentDay());
}

void EggSkinEvent::OnServerEnd() {
    if (StaysUntilNightfall())
        _removalPending = true;
    else
        ServerUndress();
}

void EggSkinEvent::OnServerDayStart() {
    if (!_removalPending) return;
    LogWarning("[EggSkinEvent] '{}': new day began with the costume still on, removing", EventId());
    ServerUndress();
}

void EggSkinEvent::ServerUndress() {
    _removalPending = false;
    if (skin) skin->TakeOff(*this); // at once, as others ask what the egg is wearing
    ServerBroadcast([](WireWriter& writer) { writer.Byte(Undress); });
}

void EggSkinEvent::OnEventStarted() {
    if (skin && texture) skin->Wear(*this, texture);
}

void EggSkinEvent::ServerReplayLeftoversTo(Connection& client) {
    if (_removalPending) ServerSendTo(client, [](WireWriter& writer) { writer.Byte(StayDressed); });
}

void EggSkinEvent::OnEventMessage(WireReader& reader) {
    uint8_t message = reader.Byte();
    if (message == Undress && skin) skin->TakeOff(*this);
    if (message == StayDressed) OnEventStarted();
}
