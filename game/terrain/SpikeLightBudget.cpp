#include "game/terrain/SpikeLightBudget.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/render/Camera.h"
#include "game/services/TimelapseRender.h"
#include "game/terrain/TerrainSpike.h"

#include <algorithm>

namespace SpikeLightBudget {

namespace {
struct Budget {
    std::vector<Ref<TerrainSpike>> spikes;
    double nextRank = 0;
    double flickerStart = 0;
    float flickerDuration = 0, flickerStrength = 0;
};
PeerLocal<Budget> s_budget;

template <class Do>
void ForEachSpike(Do&& act) {
    for (auto& spike : s_budget->spikes)
        if (spike) act(*spike);
}

StartUp s_listen(StartUp::Reset, "SpikeLightBudget", [] {
    TimelapseRender::Begun().AddStatic(
        &s_budget, [](Camera&) { ForEachSpike([](auto& spike) { spike.BeginTimelapseLight(); }); });
    TimelapseRender::Ended().AddStatic(&s_budget,
                                       [] { ForEachSpike([](auto& spike) { spike.EndTimelapseLight(); }); });
});
}

void OnLightsShaken(float strength, float duration) {
    if (strength <= 0 || duration <= 0) return;
    s_budget->flickerStart = Time::Now();
    s_budget->flickerDuration = duration;
    s_budget->flickerStrength = Clamp01(strength);
}

void Register(TerrainSpike& spike) {
    s_budget->spikes.push_back(spike);
    RankSoon();
}

void Unregister(TerrainSpike& spike) {
    std::erase_if(s_budget->spikes, [&](auto& known) { return !known || known == &spike; });
    RankSoon();
}

void RankSoon() { s_budget->nextRank = 0; }

void Tick() {
    constexpr size_t MaxLit = 8;
    constexpr float StickyMetres = 2, MaxDistance = 35; // a lit lamp keeps its slot a little longer
    constexpr double RankInterval = 0.25;
    const Camera* eye = Camera::Main();
    if (Time::Now() < s_budget->nextRank || !eye) return;
    s_budget->nextRank = Time::Now() + RankInterval;

    std::vector<std::pair<float, TerrainSpike*>> candidates;
    ForEachSpike([&](TerrainSpike& spike) {
        float distance = Distance(spike.LightPosition(), eye->transform.Position());
        bool wasGranted = std::exchange(spike.LightGranted, false);
        if (spike.WantsLight() && distance <= MaxDistance)
            candidates.emplace_back(distance - (wasGranted ? StickyMetres : 0), &spike);
    });
    std::stable_sort(candidates.begin(), candidates.end(),
                     [](auto& a, auto& b) { return a.first < b.first; });
    for (size_t i = 0; i < std::min(MaxLit, candidates.size()); ++i)
        candidates[i].second->LightGranted = true;
}

bool IsFlickering() { return Time::Now() < s_budget->flickerStart + double(s_budget->flickerDuration); }

// Lamps dim softly, in turn: more than three flashes a second can cause seizures.
float FlickerFactor(float seed) {
    constexpr float DipsPerSecond = 2, DeepestDip = 0.7f, Attack = 0.15f;
    const Budget& budget = *s_budget;
    float time = float(Time::Now() - budget.flickerStart);
    float share = time / Max(budget.flickerDuration, 1e-6f);
    if (share >= 1) return 1;
    float strength = share < Attack ? share / Attack : 1 - (share - Attack) / (1 - Attack);
    float dip = 0.5f - 0.5f * Cos(2 * Pi * (time * DipsPerSecond + seed));
    return 1 - DeepestDip * budget.flickerStrength * strength * dip;
}
}
