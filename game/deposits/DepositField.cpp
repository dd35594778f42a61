#include "game/deposits/DepositField.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Peer.h"
#include "game/terrain/DepositCarveShape.h"

#include <algorithm>

DESCRIBE_RECORD(DepositField::Settings, seed, globalMinDistance, maxAttemptsPerDeposit, burialMargin,
                burialSpacing, revealOffset, sampleSpacing, maxSamplesPerCheck, sampleClearance,
                freeThreshold, grabThreshold, freedForce, freedDigStrength, placeDigStrength,
                placeMinesPerFrame, debugLog)

static PeerLocal<std::vector<DepositField*>> s_all;

DepositField::DepositField(IDepositHost& host, int idOffset, std::string logName)
    : _host(host), _idOffset(idOffset), _logName(std::move(logName)) {
    s_all->push_back(this);
}
DepositField::~DepositField() { std::erase(*s_all, this); }

DepositField* DepositField::Owner(int depositId) {
    auto owner = std::find_if(s_all->begin(), s_all->end(),
                              [&](DepositField* field) { return field->Find(depositId) != nullptr; });
    return owner == s_all->end() ? nullptr : *owner;
}

Deposit* DepositField::Find(int depositId) {
    int64_t index = int64_t(depositId) - _idOffset;
    return index >= 0 && index < int64_t(_deposits.size()) ? &_deposits[size_t(index)] : nullptr;
}

void DepositField::Tell(const Deposit& deposit, const std::string& what) const {
    if (_settings.debugLog)
        LogInfo("[{}] Deposit {} ({}) {}", _logName, deposit.id, KindOf(deposit).name, what);
}

// Checking for air

void DepositField::OnTerraformApplied(Vector3 localPoint, float editRadius) {
    _edits.push_back({localPoint, editRadius});
}

void DepositField::Update() {
    if (_edits.empty() && !_recheckExposed) return;
    auto edits = std::exchange(_edits, {});
    bool allExposed = std::exchange(_recheckExposed, false);
    for (Deposit& deposit : _deposits) {
        auto isNear = [&](const Edit& edit) {
            float reach = deposit.boundRadius + edit.radius + _settings.revealOffset;
            return (deposit.localPosition - edit.point).SqrLength() < reach * reach;
        };
        if ((allExposed && deposit.state == DepositState::Exposed) ||
            std::any_of(edits.begin(), edits.end(), isNear))
            Check(deposit);
    }
}

void DepositField::CheckAllDeposits() {
    _edits.clear();
    _recheckExposed = false;
    for (Deposit& deposit : _deposits) Check(deposit);
}

float DepositField::AirShare(const std::vector<Vector3>& points) const {
    auto open =
        std::count_if(points.begin(), points.end(), [this](Vector3 point) { return _host.IsAir(point); });
    return points.empty() ? 0 : float(open) / float(points.size());
}

void DepositField::Check(Deposit& deposit) {
    if (deposit.state > DepositState::Exposed) return;
    if (deposit.revealPoints.empty()) {
        auto points = [&](const std::vector<CarvePrimitive>& shape, float offset) {
            return DepositCarveShape::SurfacePoints(shape, offset, _settings.sampleSpacing,
                                                    _settings.maxSamplesPerCheck);
        };
        deposit.revealPoints = points(deposit.Outside(), _settings.revealOffset);
        deposit.releasePoints = points(deposit.shape, 0);
    }
    float reveal = AirShare(deposit.revealPoints);
    if (reveal <= 0) {
        if (deposit.state == DepositState::Hidden) return;
        deposit.state = DepositState::Hidden;
        ServerDespawn(deposit);
        return Tell(deposit, "buried again");
    }
    if (deposit.state == DepositState::Hidden) {
        deposit.state = DepositState::Exposed;
        ServerSpawn(deposit);
        Tell(deposit, fmt::format("revealed ({:.0f} % of its surface open)", reveal * 100));
    }
    if (!NetworkServer::IsActive() || KindOf(deposit).staticFixture) return;
    if (deposit.state != DepositState::Exposed) return; // some are gone as soon as they become visible
    float release = AirShare(deposit.releasePoints);
    if (release >= _settings.freeThreshold)
        Free(deposit, false, fmt::format("freed ({:.0f} % of its surface open)", release * 100));
    else
        ServerSetGrabbable(deposit, KindOf(deposit).physicsOnFree && release >= _settings.grabThreshold);
}

// Coming free

void DepositField::Free(Deposit& deposit, bool byForce, const std::string& how) {
    deposit.state = DepositState::Freed;
    deposit.grabbable = false;
    Tell(deposit, how);
    if (NetworkServer::IsActive()) ServerRelease(deposit, byForce);
}

bool DepositField::ServerFreeForGrab(int depositId) {
    Deposit* deposit = Find(depositId);
    if (!NetworkServer::IsActive() || !IsDepositExposed(depositId) || KindOf(*deposit).staticFixture)
        return false;
    Free(*deposit, true, "grabbed out of the wall");
    return true;
}

// Clients repeat what their server did.
bool DepositField::Dislodge(int depositId) {
    Deposit* deposit = Find(depositId);
    if (!IsDepositExposed(depositId) || KindOf(*deposit).staticFixture || !KindOf(*deposit).canDislodge)
        return false;
    Free(*deposit, true, "dislodged by tool");
    return true;
}

std::optional<Vector3> DepositField::ExposedAt(int depositId) const {
    const Deposit* deposit = const_cast<DepositField*>(this)->Find(depositId);
    if (!deposit || deposit->state != DepositState::Exposed) return {};
    return _host.HostTransform().ToWorldPoint(deposit->localPosition);
}

void DepositField::OnDepositCollected(int depositId) {
    Deposit* deposit = Find(depositId);
    if (!deposit) {
        if (_deposits.empty()) _removedBefore.push_back(depositId - _idOffset);
        return;
    }
    if (deposit->state == DepositState::Collected) return;
    bool wasInGround = deposit->IsInGround(); // it broke there, and its contents need room
    deposit->Collect();
    if (!NetworkServer::IsActive()) return;
    if (wasInGround) ServerOpenHole(*deposit);
    _host.ServerTellCollected(depositId);
}

void DepositField::OnDepositFreedClient(int depositId) {
    Deposit* deposit = Find(depositId);
    if (deposit && deposit->state < DepositState::Freed) deposit->state = DepositState::Freed;
}

// Saves and joiners

std::vector<int> DepositField::GetRemovedDepositIndices() const {
    std::vector<int> removed;
    for (const Deposit& deposit : _deposits)
        if (deposit.state == DepositState::Collected) removed.push_back(deposit.id - _idOffset);
    return removed;
}

void DepositField::MarkDepositsRemoved(std::span<const int> indices) {
    if (_deposits.empty())
        return void(_removedBefore.insert(_removedBefore.end(), indices.begin(), indices.end()));
    for (int index : indices)
        if (index >= 0 && index < int(_deposits.size())) _deposits[size_t(index)].Collect();
}

void DepositField::ResetDepositStates() {
    _removedBefore.clear();
    for (Deposit& deposit : _deposits) {
        ServerDespawn(deposit);
        deposit.state = DepositState::Hidden;
    }
}

// Queries

std::vector<CarvePrimitive> DepositField::PocketsNear(Vector3 localCentre, float localRadius) const {
    std::vector<CarvePrimitive> pockets;
    for (const Deposit& deposit : _deposits) {
        bool isThere = deposit.state < DepositState::Freed;
        bool isNear = localRadius <= 0 ||
                      Distance(deposit.localPosition, localCentre) <= localRadius + deposit.boundRadius;
        if (deposit.hasPocket && isThere && isNear)
            pockets.insert(pockets.end(), deposit.carve.begin(), deposit.carve.end());
    }
    return pockets;
}
