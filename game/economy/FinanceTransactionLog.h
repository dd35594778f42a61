// The local player's money on the screen: the balance, which rolls to its new value, and below it each transaction with
// its reason. It shows what the server publishes and changes nothing.
//
// Notices come with a transaction, and the balance might come later, so entries are added up here. After a while
// without any, the readout settles on the published balance.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Routine.h"
#include "engine/ui/canvas/UiText.h"
#include "game/audio/SoundFX.h"

#include <deque>

class CanvasGroup;
class PlayerController;

class FinanceTransactionLog : public Component {
    COMPONENT(FinanceTransactionLog, Component);

protected:
    void Awake() override;
    void OnEnable() override;
    void Update() override;
    void OnDisable() override;

private:
    struct Transaction {
        int amount;
        std::string reason;
        bool deferred; // the balance changed long before
    };

    std::string MissingPart() const;
    void UpdateDayGroup();
    void StartFresh(int balance);
    void HideAll();
    void StopAnimations();
    void SetShown(int cents, Color color);
    Color ColorOf(int amount) const { return amount > 0 ? _creditColor : _debitColor; }

    Routine ShowEntries();
    Routine SlideEntry(Vector2 from, Vector2 to, float alphaFrom, float alphaTo, float seconds);
    void StartRoll(int cents);
    Routine Roll(int from, int to);
    float RollSeconds(int64_t change) const;

    // Set by the template. Times are real seconds.
    Ref<UiText> _balanceText, _entryAmountText, _entryReasonText;
    Ref<GameObject> _balancePunchTarget;
    Ref<CanvasGroup> _entryGroup, _dayGroup;
    Ref<RectTransform> _entryRect;
    Sound _tickSound, _creditSound, _debitSound;
    Color _balanceColor, _creditColor{0.3f, 1, 0.35f}, _debitColor{1, 0.35f, 0.35f};
    float _rollMinSeconds = 0.35f, _rollMaxSeconds = 1.1f, _rollMaxAtDollars = 500;
    float _tintHoldSeconds = 0.35f, _tintFadeSeconds = 0.45f;
    float _punchScale = 1.12f, _punchSeconds = 0.22f;
    float _tickInterval = 0.055f;
    Vector2 _tickPitch{0.9f, 1.35f};
    Vector2 _entrySlideFrom{0, -18};
    float _entryInSeconds = 0.18f, _entryOutSeconds = 0.25f;
    float _entryHoldSeconds = 2.2f, _entryHoldQueuedSeconds = 0.8f; // while others wait
    float _dayShowDelay = 1, _dayFadeSeconds = 0.4f;
    float _reconcileDelay = 0.75f;

    std::deque<Transaction> _queue;
    Ref<PlayerController> _controller;
    bool _known = false;         // there is a player, and so a balance
    int _shown = 0, _target = 0; // the amount on show, and the one it rolls to
    int _lastSynced = 0;         // as published
    double _quietSince = 0;
    RoutineHandle _entries, _roll;
    Vector2 _entryRestPosition;

    std::optional<bool> _dayVisible;
    float _dayDelayLeft = 0;
};
