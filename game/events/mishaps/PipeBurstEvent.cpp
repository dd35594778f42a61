/*
 * Bursts a random choice of pipes and keeps the event going until they are patched or too little
 * shell is left on the egg. BurstPipe reports repairs to OnPatched, which sets _endAt once the
 * last pipe of the run is done; ServerTick waits for that time and then requests the end.
 * Meanwhile the tick breaks working robots that stand too deep in the water. A run that is resumed
 * takes over the pipes that still leak instead of bursting new ones.
 */
#include "game/events/mishaps/PipeBurstEvent.h"

#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/broadcast/PADirector.h"
#include "game/events/damage/BurstPipe.h"
#include "game/events/damage/LabFlood.h"
#include "game/events/heat/CreatureVoice.h"
#include "game/fleet/robots/BotBreakdown.h"
#include "game/fleet/robots/CollectorBot.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/player/PlayerController.h"
#include "game/services/Achievements.h"

#include <algorithm>

COMPONENT_CLASS(PipeBurstEvent) {
    FIELDS(burstCountMin, burstCountMax, drownBots, botDrownDepth, botCheckInterval, settleSeconds,
           carryOverNight, minShellOnEgg, shellCheckInterval, voice);
}

static bool Contains(const std::vector<Ref<BurstPipe>>& pipes, const BurstPipe& pipe) {
    return std::any_of(pipes.begin(), pipes.end(), [&](const Ref<BurstPipe>& each) { return each == &pipe; });
}

void PipeBurstEvent::Awake() {
    Super::Awake();
    // Stays subscribed between runs. _pipes is empty then, so OnPatched ignores what it hears.
    BurstPipe::FullyPatched().Add(this, [this](BurstPipe& pipe) { OnPatched(pipe); });
}

bool PipeBurstEvent::ServerCanRun() const {
    std::vector<BurstPipe*> pipes = BurstPipe::All();
    bool anyCanBurst =
        std::any_of(pipes.begin(), pipes.end(), [](const BurstPipe* pipe) { return pipe->CanBurst(); });
    return anyCanBurst && LabFlood::Instance() && !ShellStripped();
}

bool PipeBurstEvent::ServerShouldResume() const { return BurstPipe::AnyLeaking(); }

// Asked often, and slow to answer
bool PipeBurstEvent::ShellStripped() const {
    // Both ServerCanRun and ServerTick ask this, so an answer is kept for shellCheckInterval
    // seconds. It can therefore be out of date by that long.
    if (Time::Unscaled() < _shellCheckedUntil) return _stripped;
    _shellCheckedUntil = Time::Unscaled() + shellCheckInterval;
    const ResourcePickupManager* pickups = ResourcePickupManager::Instance();
    float left = pickups ? pickups->ServerShellFractionOnEgg() : -1; // negative if unknown
    // An unknown amount counts as enough shell, so a scene without a ResourcePickupManager can
    // still have the event.
    return _stripped = left >= 0 && left < minShellOnEgg;
}

// Beginning

void PipeBurstEvent::OnServerBegin() {
    if (BurstPipe::All().empty()) return LogError("[PipeBurstEvent] began with no BurstPipe in the scene");
    if (!LabFlood::Instance()) LogError("[PipeBurstEvent] began with no LabFlood in the scene");
    // PickPipes has to finish before Begin replaces _lastPipes, as it compares against the
    // previous run.
    Begin(PickPipes());
    for (const Ref<BurstPipe>& pipe : _pipes) pipe->ServerBurst();
    if (voice) voice->ServerReact();
    const LabFlood* flood = LabFlood::Instance();
    if (flood && std::ranges::any_of(CollectorBot::All(), [&](const CollectorBot* bot) {
            return bot->transform.Position().y < flood->ServerHighestY();
        }))
        PlayerController::ServerShowTipToAll("Tip_RobotsLeavePit");
}

// The water is still running.
void PipeBurstEvent::OnServerResume() {
    Pipes leaking;
    for (BurstPipe* pipe : BurstPipe::All())
        if (pipe->IsLeaking()) leaking.push_back(pipe);
    Begin(std::move(leaking));
}

void PipeBurstEvent::Begin(Pipes pipes) {
    _nextBotCheck = _endAt = 0;
    // The two lists start out the same, but OnServerEnd empties just _pipes. _lastPipes stays for
    // the next choice.
    _pipes = _lastPipes = std::move(pipes);
}

// Only reuses last time's pipes if there are too few others.
PipeBurstEvent::Pipes PipeBurstEvent::PickPipes() const {
    Pipes fresh, again;
    for (BurstPipe* pipe : BurstPipe::All())
        if (pipe->CanBurst()) (Contains(_lastPipes, *pipe) ? again : fresh).push_back(pipe);
    Random& random = Dice();
    Shuffle(fresh, random);
    Shuffle(again, random);
    // The shuffled groups are joined with the fresh pipes in front, and the cut below keeps the
    // front. With one fresh pipe, three used ones and a wanted count of 3, the fresh one and two
    // of the others burst.
    fresh.insert(fresh.end(), again.begin(), again.end());
    auto [fewest, most] = std::minmax(burstCountMin, burstCountMax);
    // The + 1 lets the larger count come up too. The scene may give the two counts in either
    // order, and at least one pipe is asked for even if they are 0.
    int wanted = random.Int(fewest, most + 1);
    fresh.resize(std::min(fresh.size(), size_t(std::max(1, wanted))));
    return fresh;
}

// While it runs

void PipeBurstEvent::OnPatched(const BurstPipe& pipe) {
    // Once _endAt is set, further reports are ignored, so the announcement and the achievement
    // come once per run.
    if (_endAt > 0 || !Contains(_pipes, pipe)) return;
    // A pipe that no longer exists counts as patched; otherwise it would keep the event from
    // ending.
    bool allPatched = std::all_of(_pipes.begin(), _pipes.end(),
                                  [](const Ref<BurstPipe>& each) { return !each || each->AllPatched(); });
    if (!allPatched) return;
    _endAt = Time::Now() + settleSeconds;
    if (PADirector* announcer = PADirector::Instance()) announcer->ServerAnnounce("PipeRepaired");
    Achievements::ServerGrantCrew("PLUMBER");
}

void PipeBurstEvent::ServerTick() {
    if (_endAt > 0 && Time::Now() >= _endAt) return ServerRequestEnd();
    // Not asked while the water settles after the repair, as the end is already set.
    if (_endAt == 0 && ShellStripped()) {
        LogInfo("[PipeBurstEvent] stopping the flood: under {:.0f}% of the shell is left on the egg",
                minShellOnEgg * 100);
        return ServerRequestEnd();
    }
    if (!drownBots || _pipes.empty() || Time::Now() < _nextBotCheck) return;
    _nextBotCheck = Time::Now() + botCheckInterval;
    if (LabFlood::Instance() && LabFlood::Instance()->IsFlooded()) DrownBots();
}

// Robots that are switched off stay dry inside.
void PipeBurstEvent::DrownBots() {
    for (CollectorBot* bot : CollectorBot::All()) {
        BotBreakdown* condition = bot->gameObject.Get<BotBreakdown>();
        // Needs a LabFlood, which ServerTick checks before it calls this.
        bool isDeep = LabFlood::Instance()->DepthAt(bot->transform.Position()) >= botDrownDepth;
        // Skipping robots that are already broken keeps the tip from coming back at every check.
        if (!isDeep || !bot->IsActivelyWorking() || !condition || condition->IsBroken()) continue;
        condition->ServerBreak();
        PlayerController::ServerShowTipToAll("Tip_RobotDrowned");
    }
}

// Patched pipes stay patched, and broken robots stay broken.
void PipeBurstEvent::OnServerEnd() {
    // The list is emptied before the pipes are reset, so a report of a patched pipe during the
    // reset would match nothing in it.
    for (const Ref<BurstPipe>& pipe : std::exchange(_pipes, {}))
        if (pipe) pipe->ServerResetIntact();
    _endAt = 0;
}
