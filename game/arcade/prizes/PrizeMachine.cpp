/*
 * Takes a bet from the player signed in at the badge reader and pays back a multiple of it. The
 * lever leads on the server to ServerTryStartSpin, which debits the bet, and then to ServerPlay,
 * which settles the multiplier at once but pays only after the spin's time. The display runs
 * beside this: Show keeps one routine at a time, and the idle text returns only when neither a
 * spin nor a display is running.
 */
#include "game/arcade/prizes/PrizeMachine.h"

#include "engine/base/Log.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/objects/GameObject.h"
#include "engine/render/Renderer.h"
#include "engine/ui/canvas/UiText.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/economy/FinanceManager.h"
#include "game/facility/BadgeReader.h"
#include "game/facility/Lever.h"
#include "game/facility/PushButton.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/pills/PlayerPillEffects.h"
#include "game/words/LocalizationManager.h"
#include "game/words/Money.h"

#include <algorithm>

COMPONENT_CLASS(PrizeMachine) {
    FIELDS(badgeReader, lever, betButtons, betButtonRenderers, betAmounts, selectedEmission,
           unselectedEmission, displayText, displayDuration, insertCardKey, loseSound, smallWinSound,
           bigWinSound, smallWinEffect, bigWinEffect, lights, spinningPreset);
    RPC(RpcShowMessage);
}

void PrizeMachine::Awake() {
    // Only reported; DisplayResult plays no effect where one is missing.
    if (!smallWinEffect || !bigWinEffect)
        LogError("[{}] '{}' is missing a win effect.", GetClass().name, gameObject.name);
}

void PrizeMachine::OnEnable() {
    if (lever) {
        lever->OnPulled.Add(this, [this] {
            if (IsServer()) ServerTryStartSpin();
        });
        // Pulling needs a badge in the reader. The function holds this machine's pointer, so
        // OnDisable clears it again.
        lever->ExtraCanInteract = [this] { return badgeReader && badgeReader->HasBadge(); };
    }
    for (size_t i = 0; i < betButtons.size(); ++i)
        if (betButtons[i]) betButtons[i]->OnPressed.Add(this, [this, i] { OnBetButtonPressed(int(i)); });
}

void PrizeMachine::OnDisable() {
    if (lever) {
        lever->OnPulled.Remove(this);
        lever->ExtraCanInteract = nullptr;
    }
    for (const auto& button : betButtons)
        if (button) button->OnPressed.Remove(this);
}

// The bet

int PrizeMachine::ActiveBetCents() const {
    // The cast makes a negative index huge, so -1 falls back to the first amount just as one past
    // the end does. Without amounts the bet is 0.
    size_t index = size_t(int(_selectedBetIndex));
    return betAmounts.empty() ? 0 : betAmounts[index < betAmounts.size() ? index : 0];
}

void PrizeMachine::OnBetButtonPressed(int index) {
    // The choice is locked during a spin, so the lit button keeps matching the bet being played.
    if (IsServer() && !_spinning) _selectedBetIndex = index;
}

void PrizeMachine::OnSelectedBetChanged() {
    for (size_t i = 0; i < betButtonRenderers.size(); ++i)
        if (betButtonRenderers[i])
            betButtonRenderers[i]->Overrides().Set(
                "_EmissionColor", int(i) == _selectedBetIndex ? selectedEmission : unselectedEmission);
}

// A spin, on the server

void PrizeMachine::ServerTryStartSpin() {
    // A spin under way gives no player here, so a second pull neither takes money nor starts
    // another routine.
    const Player* player = !_spinning && badgeReader && badgeReader->HasBadgeAuthoritative()
                               ? badgeReader->SignedInPlayer()
                               : nullptr;
    const PlayerController* payer = player ? player->playerController.Get() : nullptr;
    if (!payer || !FinanceManager::Instance()) return;
    int bet = ActiveBetCents();
    // The money is taken before anything else happens; if the debit fails, the player sees a
    // message and no spin starts.
    if (!FinanceManager::Debit(payer->steamId, bet, payer->steamName, GetWords().betReason))
        return Send<&PrizeMachine::RpcShowMessage>(GetWords().notEnoughFunds);
    ShiftSummaryManager::ServerReportWork(payer->steamId, WorkCategory::Gamble, float(bet));

    // The routine gets the id, name and bet as plain values, so it doesn't depend on the player
    // object or the selected button when it pays out later.
    _spin = StartRoutine(
        ServerPlay(payer->steamId, payer->steamName, bet, PlayerPillEffects::ExtraRollsFor(player)));
}

Routine PrizeMachine::ServerPlay(uint64_t player, std::string name, int bet, int extraRolls) {
    int multiplier;
    {
        // The inner block sets how long this lasts: the flag covers the draw and the wait, and the
        // payout follows after it.
        Meanwhile spinning{_spinning, true};
        // Passes on the most this bet could win; the least payout that comes back is handed to
        // ServerSpin.
        int leastPayout = DailyTaskManager::ServerGambleSpin(bet * MaxMultiplier());
        multiplier = ServerSpin(bet, leastPayout, extraRolls);
        // A tenth of a second longer than DisplayResult waits, so the credit doesn't come ahead of
        // the result on the display.
        co_await Seconds{double(SpinSeconds()) + 0.1};
    }
    // In cents: a bet of 100 with a multiplier of 5 pays 500. A multiplier of 0 skips the credit
    // and the win report, but ServerOnSpinEnded still runs.
    int payout = bet * multiplier;
    if (payout > 0 && FinanceManager::Instance())
        FinanceManager::Credit(player, payout, name, GetWords().winReason);
    ServerOnSpinEnded(player, multiplier);
    if (payout > 0) DailyTaskManager::ServerReport(WorkOrderVerb::SlotWin, payout);
}

// The display

void PrizeMachine::OnClientStart() {
    OnSelectedBetChanged();
    SnapToResult();
    // For a client that arrives in the middle of a spin; OnSpinningChanged writes nothing until
    // the spin is over.
    if (_spinning && displayText) displayText->text = LocalizationManager::Get(GetWords().spinning);
    OnSpinningChanged();
    if (badgeReader) badgeReader->OnDisplayStateChanged.Add(this, [this](bool) { RefreshIdleDisplay(); });
    ShowPrices();
    LocalizationManager::LanguageChanged().Add(this, [this] { RefreshIdleDisplay(), ShowPrices(); });
}

void PrizeMachine::OnDestroy() {
    if (badgeReader) badgeReader->OnDisplayStateChanged.Remove(this);
}

void PrizeMachine::OnSpinningChanged() {
    if (!_spinning) RefreshIdleDisplay();
}

void PrizeMachine::RefreshIdleDisplay() {
    // A result or message keeps its full time on the display, even if the badge or language
    // changes meanwhile.
    if (!displayText || _spinning || _display.IsRunning()) return;
    bool hasBadge = badgeReader && badgeReader->HasBadge();
    displayText->text = hasBadge ? "" : LocalizationManager::Get(insertCardKey);
}

void PrizeMachine::ShowPrices() {
    // Stops at the shorter list, so a button without an amount keeps its text.
    for (size_t i = 0; i < std::min(betButtons.size(), betAmounts.size()); ++i)
        if (auto* price = betButtons[i] ? betButtons[i]->gameObject.GetInChildren<UiText>() : nullptr)
            price->text = Money::Rounded(betAmounts[i]);
}

void PrizeMachine::ShowSpin(int payout, Outcome outcome) {
    if (displayText) displayText->text = LocalizationManager::Get(GetWords().spinning);
    if (lights) lights->Play(spinningPreset);
    // The payout is known from the start, but DisplayResult holds it back until the spin's time
    // has passed.
    Show(DisplayResult(payout, outcome));
}

// Takes a key, not a text, so each client shows it in its own language.
void PrizeMachine::RpcShowMessage(std::string key) { Show(DisplayMessage(std::move(key))); }

// The latest display replaces the one before it.
void PrizeMachine::Show(Routine display) {
    // Stops the old routine first, or it would wake later and write over the new text.
    _display.Stop();
    _display = StartRoutine(std::move(display));
}

Routine PrizeMachine::DisplayResult(int payout, Outcome outcome) {
    co_await Seconds{double(SpinSeconds())};
    if (lights) lights->Play(LightsFor(outcome));
    SoundFX::PlayAt(outcome == Outcome::Loss       ? loseSound
                    : outcome == Outcome::SmallWin ? smallWinSound
                                                   : bigWinSound,
                    transform.Position());
    ParticleSystem* effect = outcome == Outcome::SmallWin ? smallWinEffect.Get()
                             : outcome == Outcome::BigWin ? bigWinEffect.Get()
                                                          : nullptr;
    if (effect) effect->Play();
    // Every payout below 1 shows the no-luck text, so a loss never appears as an amount of zero.
    std::string text = payout < 1 ? LocalizationManager::Get(GetWords().noLuck) : "+" + Money::Exact(payout);
    if (displayText) displayText->text = text;
    co_await Seconds{double(displayDuration)};
    // Cleared from within the routine, as RefreshIdleDisplay returns early while _display counts
    // as running and the result would stay up.
    _display = {};
    RefreshIdleDisplay();
}

Routine PrizeMachine::DisplayMessage(std::string key) {
    if (displayText) displayText->text = LocalizationManager::Get(key);
    co_await Seconds{double(displayDuration)};
    // Let go before the refresh for the same reason as in DisplayResult.
    _display = {};
    RefreshIdleDisplay();
}
