// What each peer sees and hears of the scanner.
#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/day/GamePause.h"
#include "game/scanner/EggScanDisplay.h"
#include "game/scanner/ScanReticle.h"
#include "game/scanner/ScanSpeaker.h"
#include "game/scanner/ScannerRig.h"

void ScannerRig::Update() {
    if (IsServer()) {
        ServerTickCharges();
        ServerStepAim(Time::Delta());
    }
    // A host is server and client at once and runs both halves; a peer that is only a server stops
    // here.
    if (!IsClient()) return;
    FollowMachine(Time::Delta());
    _flash = Max(0, _flash - Time::Delta());
    EggScanDisplay* display = EggScanDisplay::Get(EggScanDisplay::Resource);
    if (!display) return;
    TurnView(*display);
    DrawReticle(*display);
}

void ScannerRig::RpcScanFired() {
    _flash = flashTime;
    if (auto* speaker = ScanSpeaker::Instance())
        speaker->Play();
    else
        LogError("[ScannerRig] No ScanSpeaker in scene");
}

// The server's updates come in steps; the machine moves smoothly.
void ScannerRig::FollowMachine(float time) {
    // The first call takes the whole step, share 1, so a client begins at the machine's present
    // aim instead of gliding there from the default. Later calls move by the share that Approach
    // gives for the elapsed time.
    float share = std::exchange(_showsMachine, true) ? Approach(aimSmoothing, time) : 1;
    _shownAim = _shownAim.Towards(_aim, share);
    _shownDials.size = Lerp(_shownDials.size, _dials->size, share);
    _shownDials.depth = Lerp(_shownDials.depth, _dials->depth, share);
}

void ScannerRig::TurnView(EggScanDisplay& display) const {
    if (viewTurns)
        display.Follow(_viewYaw + display.idleSpinSpeed * float(GameTime::Now() - _viewYawAt));
    else
        display.Hold(fixedViewYaw);
}

void ScannerRig::DrawReticle(const EggScanDisplay& display) {
    // The frame that finds the reticle also draws it, viewers or not. While none is found, the
    // search repeats.
    if (!_reticle)
        _reticle = display.EggRoot().GetInChildren<ScanReticle>(true);
    else if (!display.HasViewers())
        return;
    if (_reticle)
        _reticle->Show(_shownAim.Direction(), ConeRadiusDeg(), ScanDepthFrac(),
                       Lerp(reticleColor, Color(), Flash01()));
}
