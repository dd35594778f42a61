// Bursts some pipes and floods the pit, until the crew has patched them all. Robots standing in the water break down.
#pragma once

#include "engine/objects/Event.h"
#include "game/events/WorldEvent.h"

class BurstPipe;
class CreatureVoice;

class PipeBurstEvent : public WorldEvent {
    COMPONENT(PipeBurstEvent, WorldEvent);

public:
    bool ServerCanRun() const override;

protected:
    void Awake() override;
    std::string BeginAnnouncementId() const override { return "PipeBurst"; }
    bool CarriesOverNight() const override { return carryOverNight; }
    bool RunsInChill() const override { return false; }
    bool ServerShouldResume() const override;
    void OnServerBegin() override;
    void OnServerResume() override;
    void ServerTick() override;
    void OnServerEnd() override;

private:
    using Pipes = std::vector<Ref<BurstPipe>>;
    void Begin(Pipes pipes);
    Pipes PickPipes() const;
    void OnPatched(const BurstPipe& pipe);
    bool ShellStripped() const;
    void DrownBots();

    // Set in the scene
    int burstCountMin = 2, burstCountMax = 3;
    bool drownBots = true;
    float botDrownDepth = 0.25f, botCheckInterval = 0.5f;
    float settleSeconds = 4; // from the last patch to the end
    bool carryOverNight = true;
    float minShellOnEgg = 0.1f; // with less, the event can't run
    float shellCheckInterval = 2;
    Ref<CreatureVoice> voice;

    // On the server
    Pipes _pipes, _lastPipes; // of this run, and of the previous one
    double _nextBotCheck = 0;
    double _endAt = 0; // positive once everything is patched
    mutable double _shellCheckedUntil = 0;
    mutable bool _stripped = false;
};
