#include "game/simulations/EggMiningLoadHarness.h"

#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/deposits/FreedDeposit.h"
#include "game/shell/EggShellManager.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/tools/ToolStrike.h"

COMPONENT_CLASS(EggMiningLoadHarness) {
    PRIVATE_FIELDS(siteCount, siteRadius, passesPerSite, digsPerSite, releaseThreshold, digWeight, digRadius,
                   digStepInward, dislodgeDeposits, passDelay, stopAtOperationCount, runOnStart, randomSeed);
}

void EggMiningLoadHarness::Awake() {
    Super::Awake();
    BindCommand("mine", [](EggHarness& self) { static_cast<EggMiningLoadHarness&>(self).MineSession(); });
}

void EggMiningLoadHarness::Start() {
    if (_runOnStart) StartRoutine(MineWhenReady());
}

Routine EggMiningLoadHarness::MineWhenReady() {
    co_await Until{[this] { return NetworkServer::IsActive() && _shell && _shell->IsInitialized(); }};
    MineSession();
}

void EggMiningLoadHarness::MineSession() {
    if (MayBegin()) StartRoutine(Mine());
}

std::string EggMiningLoadHarness::Summary() const {
    return fmt::format("sites {}/{}, hits {}, peels {}, digs {}, dislodges {}, shell ops {}", _sitesDone,
                       _siteCount, _shellHits, _peels, _digs, _dislodges,
                       _shell ? _shell->OperationCount() : 0);
}

Routine EggMiningLoadHarness::Mine() {
    _running = true;
    _sitesDone = _shellHits = _peels = _digs = _dislodges = 0;
    for (int site = 0; site < _siteCount; ++site) {
        Vector3 place = SurfaceIn(SiteDirection(site));
        co_await MineSite(place, (_egg->transform.Position() - place).Normalized());
        ++_sitesDone;
        if (_stopAtOperationCount > 0 && _shell->OperationCount() >= _stopAtOperationCount) {
            Finish("stopped at op cap: " + Summary());
            co_return;
        }
    }
    Finish("done: " + Summary());
}

Routine EggMiningLoadHarness::MineSite(Vector3 place, Vector3 inward) {
    for (int pass = 0; pass < _passesPerSite; ++pass) {
        _peels += PeelLooseShell();
        _shellHits += HitShell(place, _siteRadius, _releaseThreshold);
        _status = fmt::format("site {}/{} pass {}/{}: {}", _sitesDone + 1, _siteCount, pass + 1,
                              _passesPerSite, Summary());
        co_await Seconds{_passDelay};
    }
    for (int step = 1; step <= _digsPerSite; ++step) {
        Dig(place + inward * (_digStepInward * float(step)), _digWeight, _digRadius, -inward);
        ++_digs;
        co_await Seconds{_passDelay};
    }
    if (!_dislodgeDeposits) co_return;
    float reach = _siteRadius + _digStepInward * float(_digsPerSite);
    for (FreedDeposit* deposit : GameObject::FindAll<FreedDeposit>())
        if (deposit->IsDormant() && Distance(deposit->transform.Position(), place) <= reach)
            _dislodges += ToolStrike::RequestDislodge(deposit);
}

// A spiral down the egg, each place a golden angle from the last, with a little jitter
Vector3 EggMiningLoadHarness::SiteDirection(int site) const {
    constexpr float GoldenAngle = 2.3999631f;
    float jitter = Random(uint32_t(site) + uint32_t(_randomSeed)).Value();
    float height = 1 - 2 * float(site) / float(std::max(_siteCount - 1, 1));
    float y = Clamp(jitter * 0.15f + height - 0.075f, -0.99f, 0.99f);
    float ring = Sqrt(Max(0, 1 - y * y)), angle = float(site) * GoldenAngle;
    return Vector3(Cos(angle) * ring, y, Sin(angle) * ring).Normalized();
}
