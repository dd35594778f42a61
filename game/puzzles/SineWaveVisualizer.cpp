/*
 * Computes sine waves, measures how far two of them differ, and draws one as a line. SetWave and
 * the animation just mark the element as dirty; Fill samples the wave and adds the animated offset
 * to a copy, so Wave() still returns what was set.
 */
#include "game/puzzles/SineWaveVisualizer.h"

#include "engine/math/Scalar.h"
#include "engine/objects/Time.h"

#include <cmath>

DESCRIBE_RECORD(SineWave, phase, amplitude, frequency)
COMPONENT_CLASS(SineWaveVisualizer) { FIELDS(wave, resolution, thickness, animatePhase, animationSpeed); }

float SineWave::At(float share) const {
    return amplitude * Sin(phase * DegToRad + 2 * Pi * frequency * share);
}

float SineWave::Gap(const SineWave& a, const SineWave& b) {
    constexpr int Samples = 128;
    float sum = 0;
    for (int i = 0; i < Samples; ++i) {
        // Dividing by 127 puts the last sample exactly at the right end.
        float share = float(i) / (Samples - 1), distance = a.At(share) - b.At(share);
        sum += distance * distance;
    }
    return std::sqrt(sum / Samples);
}

void SineWaveVisualizer::SetWave(const SineWave& now) {
    wave = now;
    MarkDirty();
}

void SineWaveVisualizer::Update() {
    if (!animatePhase) return;
    // The remainder keeps the offset within one turn, so it doesn't lose precision as it grows.
    _animatedPhaseOffset = std::fmod(_animatedPhaseOffset + animationSpeed * 360 * Time::Delta(), 360.0f);
    MarkDirty();
}

void SineWaveVisualizer::Fill(UiMesh& mesh) {
    Rect area = rect.GetRect();
    SineWave shown = wave;
    shown.phase += _animatedPhaseOffset;
    std::vector<Vector2> line;
    for (int i = 0; i < resolution; ++i) {
        float share = float(i) / float(resolution - 1);
        // In an area 100 high, an amplitude of 0.5 peaks 25 from the centre.
        line.push_back({area.x + area.width * share, area.Center().y + area.height / 2 * shown.At(share)});
    }
    mesh.Use(nullptr);
    mesh.AddLine(line, thickness, color);
}
