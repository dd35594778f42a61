#include "game/economy/FinanceTransactionLog.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "game/day/Day.h"
#include "game/economy/FinanceManager.h"
#include "game/economy/LocalizedSyncedString.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/words/LocalizationManager.h"
#include "game/words/Money.h"

#include <cmath>

COMPONENT_CLASS(FinanceTransactionLog) {
    PRIVATE_FIELDS(balanceText, entryAmountText, entryReasonText, balancePunchTarget, entryGroup, dayGroup,
                   entryRect, tickSound, creditSound, debitSound, balanceColor, creditColor, debitColor,
                   rollMinSeconds, rollMaxSeconds, rollMaxAtDollars, tintHoldSeconds, tintFadeSeconds,
                   punchScale, punchSeconds, tickInterval, tickPitch, entrySlideFrom, entryInSeconds,
                   entryOutSeconds, entryHoldSeconds, entryHoldQueuedSeconds, dayShowDelay, dayFadeSeconds,
                   reconcileDelay);
}

namespace {
constexpr size_t MostWaiting = 100; // entries; without the rest, the balance still ends up right

float EaseOutCubic(float p) { return 1 - (1 - p) * (1 - p) * (1 - p); }

// Calls `step` in each frame with the share of the time that has passed, until it reaches 1.
Routine Animate(float seconds, std::function<void(float share)> step) {
    for (float elapsed = 0; elapsed < seconds;) {
        co_await NextFrame{};
        elapsed += Time::UnscaledDelta();
        step(Clamp01(elapsed / seconds));
    }
}
}

void FinanceTransactionLog::Awake() {
    if (std::string missing = MissingPart(); !missing.empty()) {
        LogError("[FinanceTransactionLog] '{}' is missing {}", gameObject.name, missing);
        return SetEnabled(false);
    }
    _dayGroup->alpha = 0;
    _entryRestPosition = _entryRect->AnchoredPosition();
    HideAll();
}

std::string FinanceTransactionLog::MissingPart() const {
    if (!_balanceText) return "_balanceText";
    if (!_balancePunchTarget) return "_balancePunchTarget";
    if (!_entryGroup) return "_entryGroup";
    if (!_entryRect) return "_entryRect";
    if (!_entryAmountText) return "_entryAmountText";
    if (!_entryReasonText) return "_entryReasonText";
    return _dayGroup ? "" : "_dayGroup";
}

void FinanceTransactionLog::OnEnable() {
    FinanceManager::OnTransaction().Add(this, [this](int amount, const std::string& reason, bool deferred) {
        if (amount != 0 && _queue.size() < MostWaiting) _queue.push_back({amount, reason, deferred});
    });
    LocalizationManager::LanguageChanged().Add(this, [this] {
        if (_known) _balanceText->text = Money::ExactGrouped(_shown);
    });
}

void FinanceTransactionLog::OnDisable() {
    FinanceManager::OnTransaction().Remove(this);
    LocalizationManager::LanguageChanged().Remove(this);
    if (MissingPart().empty()) StopAnimations();
}

void FinanceTransactionLog::Update() {
    UpdateDayGroup();
    Player* player = Player::Local();
    PlayerController* controller = player ? player->playerController.Get() : nullptr;
    if (_controller != controller) _known = false;
    _controller = controller;
    if (!controller || !controller->balanceKnown) {
        if (_known || !_balanceText->text->empty()) HideAll();
        _known = false;
        return;
    }
    int synced = controller->balanceCents;
    if (!_known) return StartFresh(synced);
    if (synced != _lastSynced) _quietSince = Time::Unscaled();
    _lastSynced = synced;

    if (_entries.IsRunning()) return;
    if (!_queue.empty()) { // entries add up from the amount on show, so it waits for the screen with them
        if (_dayVisible == true) _entries = StartRoutine(ShowEntries());
        return;
    }
    if (_roll.IsRunning() || synced == _target) return;
    if (Time::Unscaled() - _quietSince >= double(_reconcileDelay)) StartRoll(synced);
}

// Money is shown along with everything else on the screen while the crew works.
void FinanceTransactionLog::UpdateDayGroup() {
    bool wanted = Day::IsWorkHudShown();
    float alpha = wanted ? 1 : 0;
    if (!_dayVisible) _dayGroup->alpha = alpha;
    if (_dayVisible != wanted) _dayDelayLeft = wanted && _dayVisible ? _dayShowDelay : 0;
    _dayVisible = wanted;
    _dayDelayLeft -= Time::UnscaledDelta();
    if (_dayDelayLeft <= 0)
        _dayGroup->alpha = MoveTowards(_dayGroup->alpha, alpha, Time::UnscaledDelta() / _dayFadeSeconds);
}

void FinanceTransactionLog::StartFresh(int balance) {
    _queue.clear();
    StopAnimations();
    _known = true;
    _target = _lastSynced = balance;
    _quietSince = Time::Unscaled();
    SetShown(balance, _balanceColor);
}

void FinanceTransactionLog::HideAll() {
    _known = false;
    StopAnimations();
    _queue.clear();
    _balanceText->text = "";
    _balanceText->color = _balanceColor;
}

void FinanceTransactionLog::StopAnimations() {
    StopRoutines();
    _balancePunchTarget->transform.SetLocalScale(Vector3::One());
    _entryRect->SetAnchoredPosition(_entryRestPosition);
    _entryGroup->alpha = 0;
    if (_known) SetShown(_target, _balanceColor);
}

void FinanceTransactionLog::SetShown(int cents, Color color) {
    if (cents != _shown || _balanceText->text->empty()) _balanceText->text = Money::ExactGrouped(cents);
    _shown = cents;
    _balanceText->color = color;
}

// Entries

Routine FinanceTransactionLog::ShowEntries() {
    while (!_queue.empty()) {
        Transaction entry = std::move(_queue.front());
        _queue.pop_front();
        int size = Money::Limit(std::abs(int64_t(entry.amount)));
        _entryAmountText->text = (entry.amount > 0 ? "+" : "-") + Money::ExactGrouped(size);
        _entryAmountText->color = ColorOf(entry.amount);
        _entryReasonText->text = LocalizedSyncedString::Localize(entry.reason);
        SoundFX::Play(entry.amount > 0 ? _creditSound : _debitSound);
        int target = entry.deferred ? _lastSynced : Money::Add(_target, entry.amount);
        if (target != _target) StartRoll(target);

        Vector2 rest = _entryRestPosition;
        co_await SlideEntry(rest + _entrySlideFrom, rest, 0, 1, _entryInSeconds);
        for (float held = 0; held < (_queue.empty() ? _entryHoldSeconds : _entryHoldQueuedSeconds);) {
            co_await NextFrame{};
            held += Time::UnscaledDelta();
        }
        co_await SlideEntry(rest, rest - _entrySlideFrom * 0.5f, 1, 0, _entryOutSeconds);
    }
    _quietSince = Time::Unscaled();
}

Routine FinanceTransactionLog::SlideEntry(Vector2 from, Vector2 to, float alphaFrom, float alphaTo,
                                          float seconds) {
    return Animate(seconds, [=, this](float share) {
        float eased = EaseOutCubic(share);
        _entryRect->SetAnchoredPosition(Lerp(from, to, eased));
        _entryGroup->alpha = Lerp(alphaFrom, alphaTo, eased);
    });
}

// The balance

void FinanceTransactionLog::StartRoll(int cents) {
    _target = cents;
    _roll.Stop();
    _balancePunchTarget->transform.SetLocalScale(Vector3::One());
    _roll = StartRoutine(Roll(_shown, cents));
}

float FinanceTransactionLog::RollSeconds(int64_t change) const {
    double dollars = double(std::abs(change)) / 100;
    double size = std::log10(dollars + 1) / std::log10(double(_rollMaxAtDollars) + 1);
    return Lerp(_rollMinSeconds, _rollMaxSeconds, Clamp01(float(size)));
}

Routine FinanceTransactionLog::Roll(int from, int to) {
    int64_t change = int64_t(to) - from;
    if (change == 0) co_return;
    Color tint = ColorOf(change > 0 ? 1 : -1);
    float seconds = RollSeconds(change), nextTick = 0;
    co_await Animate(seconds, [&](float share) {
        double cents = double(from) + double(change) * double(EaseOutCubic(share));
        SetShown(share < 1 ? int(std::nearbyint(cents)) : to, tint);
        if (share * seconds < nextTick) return;
        SoundFX::Play(_tickSound, Lerp(_tickPitch.x, _tickPitch.y, share));
        nextTick = share * seconds + _tickInterval;
    });
    co_await Animate(_punchSeconds, [&](float share) {
        float scale = 1 + Sin(Pi * share) * (_punchScale - 1);
        _balancePunchTarget->transform.SetLocalScale(Vector3::One() * (share < 1 ? scale : 1));
    });
    co_await RealSeconds{double(_tintHoldSeconds)};
    co_await Animate(_tintFadeSeconds, [&](float share) { SetShown(to, Lerp(tint, _balanceColor, share)); });
}
