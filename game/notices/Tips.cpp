#include "game/notices/Tips.h"

#include "engine/base/Log.h"
#include "engine/base/OrderedMap.h"
#include "engine/base/OrderedSet.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/day/Day.h"
#include "game/notices/TipPanel.h"
#include "game/player/PlayerController.h"
#include "game/session/SessionOrder.h"
#include "game/settings/Settings.h"
#include "game/words/LocalizationManager.h"

#include <deque>

namespace {
struct PendingTip {
    std::string key, who = {};
    float cooldown = 0;
    bool remember = false;
    int maxPerSave = 0;
    bool isOfScreen = false; // caused by what the player did at a screen
    bool isAnswer = false;   // comes at once, or is useless
};
struct State {
    std::deque<PendingTip> queue;
    OrderedMap<std::string, double> repeatReadyAt; // real time
    OrderedSet<std::string> seenPending;           // until the server's list has them
    bool showsRepeating = false; // a repeating tip, which comes again by itself if it still fits
    bool loggedNoPanel = false, loggedNoSettings = false;
};
PeerLocal<State> s_state;

// Another world has its own history.
void Forget() { *s_state = {}; }
SessionHook s_forget(SessionStep::ClientStop, "Tips", &Forget);

PlayerController* LocalController() {
    NetworkIdentity* identity = NetworkClient::LocalPlayer();
    return identity ? identity->gameObject.Get<PlayerController>() : nullptr;
}

void MarkSeen(const std::string& key) {
    s_state->seenPending.Add(key);
    if (PlayerController* player = LocalController()) player->Send<&PlayerController::CmdMarkTipSeen>(key);
}

std::string CounterKey(const std::string& key, int number) { return fmt::format("{}#{}", key, number); }
int TimesShown(const std::string& key, int atMost) {
    int times = 0;
    while (times < atMost && Tips::HasSeen(CounterKey(key, times + 1))) ++times;
    return times;
}

// Players who want no tips still have to know what becomes of their world, their account or an invitation.
bool IsWarning(const std::string& key) {
    constexpr std::string_view Warnings[] = {"Tip_CantSave",      "Tip_SaveFailed", "Tip_SaveDamaged",
                                             "Tip_SaveNightLost", "Tip_SaveLost",   "Tip_DayLost",
                                             "Tip_OtherKey"};
    return key.starts_with("Error_") || std::ranges::find(Warnings, key) != std::end(Warnings);
}

bool IsWanted(const std::string& key) {
    if (IsWarning(key)) return true;
    const Settings* settings = SettingsManager::Current();
    if (!settings && !std::exchange(s_state->loggedNoSettings, true)) LogError("[Tips] No SettingsManager");
    return settings && settings->showTips != 0;
}

void Enqueue(PendingTip tip) {
    State& state = *s_state;
    bool isQueued = std::any_of(state.queue.begin(), state.queue.end(),
                                [&](auto& each) { return each.key == tip.key && each.who == tip.who; });
    if (tip.key.empty() || isQueued) return;
    if (!LocalizationManager::Has(tip.key)) return LogError("[Tips] '{}' has no lang.csv row", tip.key);
    if (!IsWanted(tip.key)) return;
    if (!TipPanel::Instance() && !std::exchange(state.loggedNoPanel, true))
        LogError("[Tips] '{}' raised but no TipPanel in the scene", tip.key);
    tip.isOfScreen = TipPanel::IsAtScreen();
    state.queue.push_back(std::move(tip));
}

bool IsReady(const std::string& key) {
    const double* readyAt = s_state->repeatReadyAt.Find(key);
    return !readyAt || Time::Unscaled() >= *readyAt;
}

void EnqueueRepeating(PendingTip tip) {
    if (!IsReady(tip.key)) return;
    if (tip.maxPerSave >= 1 && TimesShown(tip.key, tip.maxPerSave) >= tip.maxPerSave) return;
    tip.cooldown = std::max(tip.cooldown, 0.0f);
    Enqueue(std::move(tip));
}

auto FindAnswer() {
    return std::ranges::find_if(s_state->queue, [](const PendingTip& tip) {
        return tip.isAnswer && (tip.isOfScreen || !TipPanel::IsAtScreen());
    });
}

// Whether the tip should still be shown; if so, it counts as shown. Lessons are about work, which is over once the
// story's end has begun.
bool Begin(const PendingTip& tip) {
    if (tip.cooldown > 0) {
        if (tip.maxPerSave >= 1) {
            int times = TimesShown(tip.key, tip.maxPerSave);
            if (times >= tip.maxPerSave) return false;
            MarkSeen(CounterKey(tip.key, times + 1));
        }
        s_state->repeatReadyAt[tip.key] = Time::Unscaled() + double(tip.cooldown);
    } else if (tip.remember) {
        if (Tips::HasSeen(tip.key) || Day::HasEndBegun()) return false;
        MarkSeen(tip.key);
    }
    return true;
}
}

namespace Tips {

void Show(const std::string& key) {
    if (!HasSeen(key)) Enqueue({.key = key, .remember = true});
}

void ShowUnremembered(const std::string& key, const std::string& who) { Enqueue({.key = key, .who = who}); }

void ShowRepeating(const std::string& key, float cooldownSeconds, int maxPerSave) {
    EnqueueRepeating({.key = key, .cooldown = cooldownSeconds, .maxPerSave = maxPerSave});
}

void Explain(const std::string& key) { Explain(Tip{key}); }

void Explain(const Tip& tip) {
    EnqueueRepeating({.key = tip.key, .who = tip.who, .cooldown = DisplaySeconds(), .isAnswer = true});
}

void Explain(const std::string& key, float cooldownSeconds, int maxPerSave) {
    EnqueueRepeating({.key = key, .cooldown = cooldownSeconds, .maxPerSave = maxPerSave, .isAnswer = true});
}

bool AreFree() {
    const TipPanel* panel = TipPanel::Instance();
    return s_state->queue.empty() && panel && panel->IsFree();
}

bool HasSeen(const std::string& key) {
    if (s_state->seenPending.Contains(key)) return true;
    const PlayerController* player = LocalController();
    return player &&
           std::find(player->seenTips.begin(), player->seenTips.end(), key) != player->seenTips.end();
}

void MarkSeenQuietly(const std::string& key) {
    if (!key.empty() && !HasSeen(key) && LocalController()) MarkSeen(key);
}

void Withdraw(const std::string& key, const std::string& who) {
    std::erase_if(s_state->queue,
                  [&](const PendingTip& tip) { return tip.key == key && (who.empty() || tip.who == who); });
    if (TipPanel* panel = TipPanel::Instance()) panel->Withdraw(key, who);
}

void NoteDone(const std::string& key) {
    MarkSeenQuietly(key);
    Withdraw(key);
}

void ResetSeen() {
    PlayerController* player = LocalController();
    if (!player) return LogWarning("[Tips] reset tips pressed outside a game");
    s_state->seenPending.Clear();
    player->Send<&PlayerController::CmdResetSeenTips>();
}

bool RecordReady() {
    const PlayerController* player = LocalController();
    return player && player->tipsReady;
}

float DisplaySeconds() {
    const TipPanel* panel = TipPanel::Instance();
    return panel ? panel->DisplaySeconds() : 0;
}

std::optional<Tip> TakeNext() {
    State& state = *s_state;
    while (RecordReady()) {
        auto next = FindAnswer();
        if (next == state.queue.end())
            next = std::ranges::find_if(
                state.queue, [](const PendingTip& tip) { return tip.isOfScreen || !TipPanel::IsAtScreen(); });
        if (next == state.queue.end()) break;
        PendingTip tip = std::move(*next);
        state.queue.erase(next);
        state.showsRepeating = tip.cooldown > 0;
        if (IsWanted(tip.key) && Begin(tip)) return Tip{tip.key, tip.who};
    }
    return {};
}

bool HasAnswer() { return FindAnswer() != s_state->queue.end(); }

void PutBack(const Tip& tip) {
    if (!s_state->showsRepeating) s_state->queue.push_front({.key = tip.key, .who = tip.who});
}
}
