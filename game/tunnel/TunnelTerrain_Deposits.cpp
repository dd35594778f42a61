/*
 * Connects the tunnels' earth with the deposits buried in it. The deposit field asks this host for
 * random points and solid earth, and has it cut shapes out. The server cuts first, tells clients
 * to repeat it, then has the deposits nearby checked. Blows from clients come in as commands and
 * end in the same dislodging as the server's own.
 */
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/player/items/ClientHands.h"
#include "game/save/SaveManager.h"
#include "game/terrain/DepositCarveShape.h"
#include "game/tunnel/TunnelFillVolume.h"
#include "game/tunnel/TunnelTerrain.h"

void TunnelTerrain::BuildDeposits() {
    std::vector<DepositField::Source> sources;
    // The fill's number goes along with each type and comes back in RandomPoint, so it must stay
    // an index into _fills.
    for (size_t fill = 0; fill < _fills.size(); ++fill)
        for (auto& type : _fills[fill]->deposits) sources.push_back({type, int(fill)});
    _deposits.Generate(_depositSettings, sources);
}

void TunnelTerrain::OnServerStart() {
    if (_built) StartRoutine(ServerOpenPockets());
}

Routine TunnelTerrain::ServerOpenPockets() {
    co_await NextFrame{};
    // Earth that has been modified by the next frame gets no pockets, but its deposits are checked
    // all the same.
    if (!_modified) co_await _deposits.ServerCarvePockets();
    _deposits.CheckAllDeposits();
}

void TunnelTerrain::ServerCheckDeposits(Vector3 local, float radius) {
    // Erosion can change samples well beyond the cut. With a step of 0.15 m and a padding of 8,
    // this adds 0.15 * 9 = 1.35 m to the radius.
    _deposits.OnTerraformApplied(local, _voxelSize * float(_erodePadding + 1) + radius);
}

// As their field's host

Vector3 TunnelTerrain::RandomPoint(Random& random, int fill) {
    // Drawn in separate steps to fix their order, since peers must get the same point from the
    // same random numbers.
    float x = float(random.Next() - 0.5), y = float(random.Next() - 0.5), z = float(random.Next() - 0.5);
    const TunnelFillVolume& volume = *_fills[size_t(fill)];
    return transform.ToLocalPoint(volume.transform.ToWorldPoint(volume.size * Vector3{x, y, z}));
}

bool TunnelTerrain::CandidateAllowed(const TerrainDepositType&, Vector3 local, float& depth) {
    depth = 0;
    return _field.SolidAt(local);
}

void TunnelTerrain::ServerTellCollected(int depositId) {
    Send<&TunnelTerrain::RpcDepositCollected>(depositId);
}
void TunnelTerrain::RpcDepositCollected(int depositId) {
    if (!IsServer()) _deposits.OnDepositCollected(depositId);
}

// Earth cut away around a deposit isn't paid for.
void TunnelTerrain::ServerCarve(const std::vector<CarvePrimitive>& shape, float strength) {
    // If nothing changed, there is nothing to send or check.
    if (!CarveShape(shape, strength)) return;
    Send<&TunnelTerrain::RpcCarveShape>(shape, strength);
    auto [centre, radius] = DepositCarveShape::BoundingSphere(shape);
    ServerCheckDeposits(centre, radius);
}

void TunnelTerrain::RpcCarveShape(std::vector<CarvePrimitive> shape, float strength) {
    if (!IsServer() && _built && shape.size() <= DepositCarveShape::MaxPrimitives)
        CarveShape(shape, strength);
}

bool TunnelTerrain::CarveShape(const std::vector<CarvePrimitive>& shape, float strength) {
    auto [centre, radius] = DepositCarveShape::BoundingSphere(shape);
    TunnelField::Removed removed{};
    // All types can be cut. The sign is flipped because Carve wants depth, which is positive
    // inside.
    return Carve(centre, radius, strength, 255, removed,
                 [&](Vector3 p) { return -DepositCarveShape::Distance(shape, p); });
}

// Tools

void TunnelTerrain::RequestDislodge(int depositId) {
    if (IsServer())
        ServerDislodge(depositId);
    else
        Send<&TunnelTerrain::CmdTunnelDislodge>(depositId);
}
void TunnelTerrain::CmdTunnelDislodge(Connection& sender, int depositId) {
    // Without an exposed place there is nothing to strike, so the command is dropped.
    std::optional<Vector3> place = _deposits.ExposedAt(depositId);
    if (place && ClientHands::Strike(sender, {SwingToolKind::Pickaxe}, *place)) ServerDislodge(depositId);
}

void TunnelTerrain::ServerDislodge(int depositId) {
    if (!SaveManager::LoadInProgress()) _deposits.Dislodge(depositId);
}
