/*
 * Keeps the current peer's clocks: Advance moves them on by a frame, and BeginPhysicsStep lets
 * fixed time catch up one step per call.
 */
#include "engine/objects/Time.h"

#include "engine/objects/Clocks.h"
#include "engine/objects/Peer.h"

#include <algorithm>

static PeerLocal<Clocks> s_clocks;

Clocks& Clocks::Current() { return *s_clocks; }

void Clocks::Advance(double seconds) {
    ++frame;
    unscaled += seconds;
    // Only the steps are capped: at scale 1, a frame of 2 seconds adds 2 to unscaled but a third
    // to scaled.
    unscaledDelta = float(std::min(seconds, double(Time::MaxDelta)));
    delta = unscaledDelta * scale;
    scaled += delta;
}

// Meant to be called until it returns false: a scaled step of 0.1 gives five physics steps.
bool Clocks::BeginPhysicsStep() {
    // A little tolerance, so that frames of exactly one step get exactly one.
    if (delta == 0 || scaled - fixed < double(Time::FixedDelta) - 1e-6) return false;
    fixed += double(Time::FixedDelta);
    return inPhysicsStep = true;
}

namespace Time {
double Now() { return s_clocks->scaled; }
double Unscaled() { return s_clocks->unscaled; }
double SinceScene() { return s_clocks->scaled - s_clocks->sceneStart; }
double Fixed() { return s_clocks->fixed; }
int64_t FrameNumber() { return s_clocks->frame; }
float Delta() { return s_clocks->inPhysicsStep ? FixedDelta : s_clocks->delta; }
float UnscaledDelta() { return s_clocks->unscaledDelta; }
float Scale() { return s_clocks->scale; }
void SetScale(float scale) { s_clocks->scale = std::max(scale, 0.0f); }
}
