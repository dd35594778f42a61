#include "game/daycycle/SleepFees.h"

#include "engine/objects/Peer.h"
#include "game/day/NightOrder.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/economy/FinanceManager.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"

COMPONENT_CLASS(SleepFees) { PRIVATE_FIELDS(forceSleepFee, forceSleepFeeReasonKey, sleepFeeNoticeDelay); }

namespace {
template <void (SleepFees::*Step)()>
void Do() {
    if (SleepFees* fees = SleepFees::Instance()) (fees->*Step)();
}
NightHook s_note(NightStep::NoteBeds, "SleepFees", &Do<&SleepFees::NoteWhoPays>);
NightHook s_charge(NightStep::Pay, "SleepFees", &Do<&SleepFees::Charge>);
NightHook s_notify(NightStep::WakeUp, "SleepFees", &Do<&SleepFees::Notify>, 1);
}

void SleepFees::Awake() { *s_instance = this; }

void SleepFees::NoteWhoPays() {
    _fees.clear();
    const BreakManager* day = BreakManager::Instance();
    if (!day || !day->ServerChargesSleepAid()) return;
    for (const PlayerController* player : GameManager::GetAllPlayerControllers())
        if (player->player && !player->player->IsSleepingInBed())
            _fees.push_back({player->steamId, player->steamName});
}

void SleepFees::Charge() {
    std::erase_if(_fees, [&](const Fee& fee) {
        return !FinanceManager::Debit(fee.steamId, _forceSleepFee, fee.name, _forceSleepFeeReasonKey, false);
    });
    if (ShiftSummaryManager* summary = ShiftSummaryManager::Instance())
        for (const Fee& fee : _fees) summary->ServerNoteSleepFee(fee.steamId, _forceSleepFee);
}

Routine SleepFees::NotifyLater() {
    std::vector<Fee> fees = std::move(_fees);
    _fees.clear();
    if (_sleepFeeNoticeDelay > 0) co_await Seconds{_sleepFeeNoticeDelay};
    for (const Fee& fee : fees)
        FinanceManager::ServerNotifyClient(fee.steamId, -_forceSleepFee, _forceSleepFeeReasonKey);
}
