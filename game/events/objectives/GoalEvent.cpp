/*
 * Does the bookkeeping for events that count towards a number, and passes it to the other peers. A
 * derived event sets its deadline, calls ServerOpen, reports progress through ServerAdd and closes
 * with ServerJudge. The figures travel in State messages and the outcome in a Verdict message;
 * Read takes in both on peers that aren't the server.
 */
#include "game/events/objectives/GoalEvent.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/economy/FinanceManager.h"
#include "game/fleet/garage/GarageTerminal.h"
#include "game/player/GameManager.h"
#include "game/player/PlayerController.h"
#include "game/words/Money.h"

#include <algorithm>

COMPONENT_CLASS(GoalEvent) { FIELDS(bonusCentsPerPlayer, depotGarageId); }

// Without a garage id the depot counts as open. With one, it takes an unlocked terminal of that
// id, so an id that matches no terminal gives false.
bool GoalEvent::IsDepotOpen() const {
    std::vector<GarageTerminal*> terminals = GameObject::FindAll<GarageTerminal>();
    return depotGarageId.empty() ||
           std::any_of(terminals.begin(), terminals.end(), [this](const auto* terminal) {
               return terminal->TerminalId() == depotGarageId && terminal->IsUnlocked();
           });
}

std::string GoalEvent::ProgressText() const {
    return Amount(_done) + " / " + (_target > 0 ? Amount(_target) : "—");
}

std::vector<FormatArgument> GoalEvent::DescriptionExtraArgs() const {
    return {Money::Rounded(bonusCentsPerPlayer)};
}

// The server

void GoalEvent::ServerOpen(int target) {
    _open = true;
    _target = target;
    _done = 0;
    _outcome = EventObjectiveVerdict::None;
    // The message holds the deadline and the seconds left, which is why ServerSetDeadline has to
    // come first.
    ServerTellState(true);
}

// Without tellAtOnce the count still rises immediately, but the message may be held back by the
// half-second interval. The caller then needs a later ServerTellState to send it.
void GoalEvent::ServerAdd(int more, bool tellAtOnce) {
    _done += more;
    ServerTellState(tellAtOnce);
}

void GoalEvent::ServerSetTarget(int target) {
    if (_target == target) return;
    _target = target;
    ServerTellState(true);
}

void GoalEvent::ServerJudge(EventObjectiveVerdict verdict) {
    _open = false;
    _outcome = verdict;
    _secondsRemaining = 0;
    // The final figures go along because the last ServerAdd may not have been sent yet.
    ServerBroadcast([this](WireWriter& writer) {
        writer.Byte(Verdict);
        writer.Byte(uint8_t(_outcome));
        writer.Fixed32(uint32_t(_target));
        writer.Fixed32(uint32_t(_done));
    });
    EventObjectives::RaiseChanged(); // on the host, the event can end before its own message arrives
}

void GoalEvent::OnServerEnd() {
    _open = false;
    // A pass or failure has already been sent by now. An undecided event sends None here, with its
    // last figures.
    if (_outcome == EventObjectiveVerdict::None) ServerJudge(EventObjectiveVerdict::None);
}

int GoalEvent::ServerPayCrew(const std::string& reason) const {
    if (bonusCentsPerPlayer <= 0) return 0;
    if (!FinanceManager::Instance() || !GameManager::Instance()) {
        LogError("[{}] no FinanceManager or GameManager", GetClass().name);
        return 0;
    }
    std::vector<PlayerController*> crew = GameManager::GetKnownPlayers();
    for (PlayerController* player : crew)
        FinanceManager::Credit(player->steamId, bonusCentsPerPlayer, player->steamName, reason);
    return int(crew.size());
}

// Messages

void GoalEvent::WriteState(WireWriter& writer) const {
    // Read must take the fields in this same order. The seconds are worked out afresh, so a replay
    // to a single client is up to date as well.
    writer.Byte(State);
    writer.Fixed32(uint32_t(_target));
    writer.Fixed32(uint32_t(_done));
    writer.Float(ServerSecondsLeft());
    writer.Fixed32(uint32_t(_deadlineMinutes));
}

void GoalEvent::OnEventMessage(WireReader& reader) {
    uint8_t message = reader.Byte();
    // These messages return before the change notice, so an override that alters what the panel
    // shows has to raise it itself.
    if (message >= FirstOfKind) return OnOtherMessage(message, reader);
    if (!NetworkServer::IsActive()) Read(message, reader); // the host already has the newer state
    EventObjectives::RaiseChanged();
}

void GoalEvent::Read(uint8_t message, WireReader& reader) {
    // A State message leaves the outcome alone, so figures sent after a pass don't undo it.
    if (message == Verdict) _outcome = EventObjectiveVerdict(reader.Byte());
    _target = int(reader.Fixed32());
    _done = int(reader.Fixed32());
    _secondsRemaining = message == State ? reader.Float() : 0;
    if (message == State) _deadlineMinutes = int(reader.Fixed32());
}
