// Shows what piles up: every few seconds it logs how far memory, and the number of living things of each kind, have
// grown since the probe began. For test scenes.
#pragma once

#include "engine/objects/Component.h"

#include <array>
#include <string>

class MemoryLeakProbe : public Component {
    COMPONENT(MemoryLeakProbe, Component);

public:
    static constexpr size_t KindCount = 9;

    void DumpNames(); // the most common names, for things that have one; to be called by hand
    static std::string StripTrailingDigits(const std::string& name);

protected:
    void Start() override;
    void Update() override;

private:
    using Counts = std::array<int, KindCount>;
    void Report(const Counts& counts);

    // Seconds, set in the scene.
    float sampleInterval = 5;
    float baselineDelay = 5;

    Counts _baselineCounts{}, _lastCounts{};
    int64_t _baselineBytes = 0;
    bool _hasBaseline = false;
    double _nextSample = 0;
    int _sampleIndex = 0;
};
