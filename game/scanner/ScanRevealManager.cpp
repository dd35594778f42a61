/*
 * Keeps a synced bit for each deposit that is revealed, and a local strength that fades towards
 * it. On the server, ServerScan sets bits and their expiry times, and ServerExpire clears them
 * when their time is up. Clients only read the bits, and the deposit manager asks for the strength
 * through a callback set in Start.
 */
#include "game/scanner/ScanRevealManager.h"

#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/terrain/EggMeshGenerator.h"

#include <map>

COMPONENT_CLASS(ScanRevealManager) { FIELDS(revealDurationJitter, fadeTime); }

void ScanRevealManager::Awake() { *s_instance = this; }

void ScanRevealManager::Start() {
    _deposits = GameObject::Find<TerrainDepositManager>(true);
    if (!_deposits) return;
    // The callback looks the instance up on each call instead of capturing this one, and gives 0
    // when there is none.
    _deposits->revealStrength = [](int index) {
        return Instance() ? Instance()->RevealStrength01(index) : 0;
    };
}

bool ScanRevealManager::IsRevealed(int index) const {
    size_t byte = size_t(index) / 8;
    // Deposit 10 is bit 2 of byte 1. The list is empty until the first scan, so an index past its
    // end counts as hidden.
    return index >= 0 && byte < _revealed->size() && _revealed.Get()[byte] >> (index % 8) & 1;
}

float ScanRevealManager::RevealStrength01(int index) const {
    return index >= 0 && index < int(_strength.size()) ? _strength[size_t(index)] : 0;
}

void ScanRevealManager::Update() {
    if (!_deposits || !_deposits->IsInitialized()) return;
    if (IsServer() && (_untilExpiryCheck -= Time::Delta()) <= 0) {
        // Expiry is checked about once a second, so a deposit may stay revealed slightly past its
        // time.
        _untilExpiryCheck = 1;
        ServerExpire();
    }
    if (IsClient()) Fade();
}

void ScanRevealManager::Fade() {
    // Added deposits start at strength 0 and fade in like the others.
    _strength.resize(_deposits->Deposits().size());
    float step = Time::Delta() / Max(fadeTime, 0.01f);
    for (size_t i = 0; i < _strength.size(); ++i)
        _strength[i] = MoveTowards(_strength[i], IsRevealed(int(i)) ? 1 : 0, step);
}

// On the server

void ScanRevealManager::SetRevealDuration(float seconds) {
    SERVER_ONLY();
    // Affects later scans only, since expiry times are stored as fixed moments.
    revealDuration = Max(0.1f, seconds);
}

bool ScanRevealManager::ServerScan(Vector3 direction, float radiusDeg, float depthFrac, int typeMask) {
    SERVER_ONLY(false);
    if (!_deposits || !_deposits->IsInitialized()) return false;
    const auto& egg = *_deposits->gameObject.Get<EggMeshGenerator>();
    const std::vector<Deposit>& all = _deposits->Deposits();
    // The bits are changed in a copy and assigned back once after the loop, so the synced list is
    // written once for the whole scan.
    std::vector<uint8_t> revealed = _revealed;
    revealed.resize((all.size() + 7) / 8);
    _expireAt.resize(all.size());
    _counted.resize(all.size());

    // Each deposit counts once for an order, even if it was scanned before the order came.
    bool isAsked = DailyTaskManager::AsksFor(WorkOrderVerb::ScanDeposits);
    bool isNews = false; // to the order, or otherwise to the crew
    std::map<ResourceType, int> found;
    for (size_t i = 0; i < all.size(); ++i) {
        const TerrainDepositType& type = _deposits->KindOf(all[i]);
        if (!type.scannable || !(typeMask & TypeBit(type.resourceType))) continue;
        Vector3 place = all[i].localPosition;
        // A deposit at the very middle has no direction to compare with the aim.
        if (place.SqrLength() < 1e-6f) continue;
        Vector3 onSphere = egg.SphereDirOf(place);
        // Depth is a share of the way from the surface to the middle: 7 m out, where the surface
        // is at 10 m, gives 0.3.
        float depth = 1 - place.Length() / egg.GetOuterPoint(onSphere).Length();
        if (Angle(direction, onSphere) > radiusDeg || depth > depthFrac) continue;

        // While an order asks for scans, a deposit that is still revealed is news if it has not
        // been counted yet.
        isNews |= isAsked ? !_counted[i] : !IsRevealed(int(i));
        float jitter = Dice().Float(-revealDurationJitter, revealDurationJitter);
        // With a jitter of 0.25 and 120 seconds, each deposit lasts 90 to 150 seconds. Scanning it
        // again starts its time afresh.
        _expireAt[i] = Time::Now() + Max(0.05f, 1 + jitter) * revealDuration;
        revealed[i / 8] |= uint8_t(1 << (i % 8));
        if (!_counted[i]) ++found[type.resourceType];
        // Marked only while an order asks, so a deposit scanned earlier can still count for a
        // later order.
        _counted[i] = _counted[i] || isAsked;
    }
    _revealed = revealed;
    for (auto [type, count] : found)
        DailyTaskManager::ServerReportResource(WorkOrderVerb::ScanDeposits, type, count);
    return isNews;
}

// A loaded world has its own orders, and nothing has been scanned for them yet.
void ScanRevealManager::OnServerReload() {
    _revealed = {};
    _expireAt.clear();
    _counted.clear();
}

void ScanRevealManager::ServerExpire() {
    std::vector<uint8_t> revealed = _revealed;
    // ServerScan sizes the times and the bits together, and a reload empties both, so each index
    // here has its byte.
    for (size_t i = 0; i < _expireAt.size(); ++i)
        if (Time::Now() >= _expireAt[i]) revealed[i / 8] &= uint8_t(~(1 << (i % 8)));
    _revealed = revealed;
}
