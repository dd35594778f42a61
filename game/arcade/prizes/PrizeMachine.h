// The base of the break room's machines that take bets. With a badge in the reader, anybody can choose the bet with a
// button and pull the lever. The badge's owner pays, and is paid once the machine has come to rest, wherever the badge
// is by then.
//
// The server decides the result before anything turns, and every peer shows it.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Routine.h"
#include "game/audio/SoundFX.h"
#include "game/effects/FlashingLightController.h"

class BadgeReader;
class Lever;
class ParticleSystem;
class PushButton;
class Renderer;
class UiText;

class PrizeMachine : public NetworkComponent {
    COMPONENT(PrizeMachine, NetworkComponent);

public:
    bool IsSpinning() const { return _spinning; }
    int ActiveBetCents() const;

protected:
    enum class Outcome { Loss, SmallWin, BigWin };
    using Lights = FlashingLightController::Preset;

    // The keys of its texts.
    struct Words {
        const char *betReason, *winReason, *notEnoughFunds, *spinning, *noLuck;
    };
    virtual const Words& GetWords() const = 0;

    // On the server. A spin shows its result to everyone and returns the bet's multiplier.
    virtual int MaxMultiplier() const = 0;
    virtual int ServerSpin(int bet, int leastPayout,
                           int extraRolls) = 0; // a `leastPayout` above 0 is guaranteed
    virtual void ServerOnSpinEnded(uint64_t /*player*/, int /*multiplier*/) {}

    // On every client
    virtual float SpinSeconds() const = 0;
    virtual void SnapToResult() = 0; // for joiners
    virtual const Lights& LightsFor(Outcome outcome) const = 0;
    virtual void OnSpinningChanged();
    void ShowSpin(int payout, Outcome outcome); // until it rests, then the outcome

    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnServerReload() override { _spin.Stop(); } // nobody is paid, but the display keeps going
    void OnClientStart() override;
    void OnDestroy() override;

private:
    void OnBetButtonPressed(int index);
    void OnSelectedBetChanged();
    void ServerTryStartSpin();
    Routine ServerPlay(uint64_t player, std::string name, int bet, int extraRolls);

    void Show(Routine display);
    Routine DisplayResult(int payout, Outcome outcome);
    Routine DisplayMessage(std::string key);
    void RpcShowMessage(std::string key);
    void RefreshIdleDisplay();
    void ShowPrices(); // on the bet buttons

    // Set in content
    Ref<BadgeReader> badgeReader;
    Ref<Lever> lever;
    std::vector<Ref<PushButton>> betButtons;
    std::vector<Ref<Renderer>> betButtonRenderers; // glow while their bet is chosen
    std::vector<int> betAmounts{100, 500, 1000};   // cents
    Color selectedEmission{1, 1, 1}, unselectedEmission{0, 0, 0};
    Ref<UiText> displayText;
    float displayDuration = 3;
    std::string insertCardKey = "Common_InsertCard";
    Sound loseSound, smallWinSound, bigWinSound;
    Ref<ParticleSystem> smallWinEffect, bigWinEffect;
    Ref<FlashingLightController> lights;
    Lights spinningPreset{"Spinning", 10, 0.5f, 0};

    Sync<int> _selectedBetIndex{this, &PrizeMachine::OnSelectedBetChanged};
    Sync<bool> _spinning{this, &PrizeMachine::OnSpinningChanged};

    RoutineHandle _spin;    // on the server
    RoutineHandle _display; // of a result or a message
};
