// A wave, drawn as a thick line across the width of its element.
#pragma once

#include "engine/ui/canvas/Graphic.h"

struct SineWave {
    float phase = 0;        // degrees
    float amplitude = 0.5f; // 1 is half the element's height
    float frequency = 1;    // cycles across its width
    RECORD(SineWave);
    float& operator[](int axis) { return axis == 0 ? phase : axis == 1 ? amplitude : frequency; }
    float operator[](int axis) const { return const_cast<SineWave&>(*this)[axis]; }

    float At(float share) const; // as a fraction of the width
    // How far apart two waves are, as a root mean square.
    static float Gap(const SineWave& a, const SineWave& b);
};

class SineWaveVisualizer : public Graphic {
    COMPONENT(SineWaveVisualizer, Graphic);

public:
    const SineWave& Wave() const { return wave; }
    void SetWave(const SineWave& wave);

    void Fill(UiMesh& mesh) override;

protected:
    void Update() override;

private:
    SineWave wave;
    int resolution = 200; // points of the line
    float thickness = 2;
    bool animatePhase = false;
    float animationSpeed = 1; // turns a second
    float _animatedPhaseOffset = 0;
};
