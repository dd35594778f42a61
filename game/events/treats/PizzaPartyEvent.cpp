#include "game/events/treats/PizzaPartyEvent.h"

#include "engine/base/Log.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/net/NetworkServer.h"
#include "game/daycycle/EggClawIntro.h"
#include "game/events/treats/PizzaSlice.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/items/HatItem.h"

#include <algorithm>

DESCRIBE_RECORD(PizzaPartyEvent::PizzaPlace, point, variant)

COMPONENT_CLASS(PizzaPartyEvent) {
    FIELDS(slicePrefab, pizzaPoints, hatPrefab, hatPoints, claw, partyParticles, particleDelay, particleSound,
           soundOrigin, dressing, beginAnnouncement);
}

namespace {
enum Message : uint8_t { Open, Close, Remain };

GameObject& SpawnAt(const GameObject& original, const GameObject& point, auto prepare) {
    GameObject& object = Instantiate(original, point.transform.Position(), point.transform.Rotation());
    prepare(object);
    NetworkServer::Spawn(object);
    return object;
}
}

void PizzaPartyEvent::Awake() {
    Super::Awake();
    BreakManager::ServerOnNightfall().Add(this, [this] {
        if (_teardownPending) TearDown("the night");
    });
    if (!slicePrefab) LogError("[PizzaPartyEvent] 'slicePrefab' is not assigned.");
    if (!hatPrefab) LogError("[PizzaPartyEvent] 'hatPrefab' is not assigned.");
    if (pizzaPoints.empty()) LogError("[PizzaPartyEvent] 'pizzaPoints' is empty.");
    if (hatPoints.size() < size_t(GameManager::MaxPlayers))
        LogWarning("[PizzaPartyEvent] {} hat point(s) for a crew of up to {}.", hatPoints.size(),
                   GameManager::MaxPlayers);
}

bool PizzaPartyEvent::ServerCanRun() const {
    std::vector<Player*> crew = GameManager::GetAllPlayerCharacters();
    return std::any_of(crew.begin(), crew.end(), [](const Player* player) {
        return BreakManager::IsInQuarters(player->WorldPosition());
    });
}

// The server

void PizzaPartyEvent::OnServerBegin() {
    ClearProps("a party was already out");
    int players = GameManager::PlayerCount(), slices = PutOutPizza(), hats = PutOutHats(players);
    ServerBroadcast([](WireWriter& writer) { writer.Byte(Open); });
    LogInfo("[PizzaPartyEvent] Party set out: {} slice(s), {} hat(s) for {} player(s).", slices, hats,
            players);
}

int PizzaPartyEvent::PutOutPizza() {
    int count = 0;
    for (const auto& [point, variant] : pizzaPoints) {
        if (!slicePrefab || !point) continue;
        _props.Add(SpawnAt(slicePrefab->gameObject, *point, [variant = variant](GameObject& slice) {
            slice.Get<PizzaSlice>()->ServerSetVariant(variant);
        }));
        ++count;
    }
    return count;
}

int PizzaPartyEvent::PutOutHats(int count) {
    count = std::min(count, int(hatPoints.size()));
    int placed = 0;
    for (int i = 0; hatPrefab && i < count; ++i) {
        if (const GameObject* point = hatPoints[size_t(i)].Get()) {
            _props.Add(SpawnAt(hatPrefab->gameObject, *point, [](GameObject&) {}));
            ++placed;
        } else {
            LogError("[PizzaPartyEvent] hatPoints[{}] is empty.", i);
        }
    }
    return placed;
}

void PizzaPartyEvent::OnServerEnd() {
    if (!StaysUntilNightfall()) return TearDown("the party ended");
    _teardownPending = true;
    LogInfo("[PizzaPartyEvent] Shift over, clear-up pending until crew is under.");
}

void PizzaPartyEvent::OnServerDayStart() {
    if (!_teardownPending) return;
    LogWarning("[PizzaPartyEvent] new day began with the party still out, clearing");
    TearDown("a new day started");
}

void PizzaPartyEvent::TearDown(const char* reason) {
    _teardownPending = false;
    ClearProps(reason);
    ServerBroadcast([](WireWriter& writer) { writer.Byte(Close); });
}

void PizzaPartyEvent::ServerReplayLeftoversTo(Connection& client) {
    if (_teardownPending) ServerSendTo(client, [](WireWriter& writer) { writer.Byte(Remain); });
}

void PizzaPartyEvent::ClearProps(const char* reason) {
    if (_props.Empty()) return;
    LogInfo("[PizzaPartyEvent] Cleared {} party item(s): {}", _props.ServerDestroyAll(), reason);
}

// Every peer

void PizzaPartyEvent::OnEventMessage(WireReader& reader) {
    uint8_t message = reader.Byte();
    if (message == Close) Dress(false);
    if (message == Remain) Dress(true);
    if (message != Open) return;
    if (claw) claw->PlayHatDelivery();
    _effects.Stop();
    _effects = StartRoutine(PlayEffects());
}

Routine PizzaPartyEvent::PlayEffects() {
    if (particleDelay > 0) co_await Seconds{particleDelay};
    for (const Ref<ParticleSystem>& particles : partyParticles)
        if (particles) particles->Play();
    if (particleSound && soundOrigin) SoundFX::PlayAt(particleSound, soundOrigin->transform.Position());
}

// The decorations stay until they are cleared away.
void PizzaPartyEvent::OnEventStopped() {
    _effects.Stop();
    for (const Ref<ParticleSystem>& particles : partyParticles)
        if (particles) particles->Stop(), particles->Clear();
}

void PizzaPartyEvent::Dress(bool on) {
    for (const Ref<GameObject>& object : dressing)
        if (object) object->SetActive(on);
}
