/*
 * Samples how many things of each kind are alive and how much memory is allocated, and logs what
 * has grown. The first sample, taken baselineDelay after Start, becomes the baseline; each later
 * one goes to Report, which compares it with the baseline and with the sample before. Tracked says
 * what is counted, and the Counts arrays share its order. DumpNames works apart from the samples:
 * it groups living things by name, which helps to tell what a growing number consists of.
 */
#include "game/devtools/MemoryLeakProbe.h"

#include "engine/audio/AudioClip.h"
#include "engine/audio/AudioSource.h"
#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/geometry/Mesh.h"
#include "engine/objects/Census.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Scene.h"
#include "engine/objects/Time.h"
#include "engine/render/Material.h"
#include "engine/render/Texture.h"
#include "engine/ui/canvas/Sprite.h"

#include <malloc.h>
#include <map>

COMPONENT_CLASS(MemoryLeakProbe) {
    FIELDS(sampleInterval, baselineDelay);
    type.Operation("DumpNames", &MemoryLeakProbe::DumpNames);
}

namespace {

template <class T>
int CountLiving() {
    return int(Counted<T>::Count());
}
template <class T>
int CountInScenes() {
    return int(GameObject::FindAll<T>(true).size());
}

// Render textures don't also count as textures.
constexpr struct {
    const char* name;
    // A plain function pointer, so a lambda in the table can't capture anything.
    int (*count)();
} Tracked[] = {{"Mesh", &CountLiving<Mesh>},
               {"Material", &CountLiving<Material>},
               {"Texture", [] { return CountLiving<Texture>() - CountLiving<RenderTexture>(); }},
               {"RenderTexture", &CountLiving<RenderTexture>},
               {"GameObject", [] { return int(AllObjects().size()); }},
               {"AudioClip", [] { return int(AudioClip::All().size()); }},
               {"AudioSource", &CountInScenes<AudioSource>},
               {"Sprite", &CountLiving<Sprite>},
               {"ParticleSystem", &CountInScenes<ParticleSystem>}};
// The loops run to KindCount and use one index for Tracked and the counts. A longer table would
// have kinds that are never counted, a shorter one would be read past its end.
static_assert(std::size(Tracked) == MemoryLeakProbe::KindCount);

// glibc reports blocks in its heaps and large blocks that it maps one by one separately, so both
// are added. Memory that doesn't come from malloc isn't seen.
int64_t AllocatedBytes() {
    struct mallinfo2 memory = mallinfo2();
    return int64_t(memory.uordblks + memory.hblkhd);
}

std::string Size(int64_t bytes) { return FormatValue(double(bytes) / 1048576, "N1") + " MB"; }

// Only growth needs a sign added, because a negative number brings its own; 0 stays bare.
std::string Change(int64_t change) { return (change > 0 ? "+" : "") + FormatValue(change, "N0"); }

void LogNames(const char* kind, const std::vector<std::string>& names, const std::string& where = "") {
    constexpr size_t most = 20;
    std::map<std::string, int> counts;
    for (const std::string& name : names)
        ++counts[name.empty() ? "(unnamed)" : MemoryLeakProbe::StripTrailingDigits(name)];
    // The count comes first in the pair, so that sorting downwards puts the most common names on
    // top. "Egg 1", "Egg 2" and "Lamp" become 2 of "Egg*" and 1 of "Lamp". The total in the
    // heading is taken from `names`, so it includes the groups beyond the limit.
    std::vector<std::pair<int, std::string>> sorted;
    for (auto& [name, count] : counts) sorted.emplace_back(count, name);
    std::ranges::sort(sorted, std::greater());
    if (sorted.size() > most) sorted.resize(most);

    std::string text =
        fmt::format("[MemoryLeakProbe] {}: {} live{}\n  top names:", kind, names.size(), where);
    for (auto& [count, name] : sorted) text += fmt::format("\n    {:7}  {}", count, name);
    LogInfo("{}", text);
}

template <class T>
std::vector<std::string> NamesOfLiving() {
    std::vector<std::string> names;
    Counted<T>::ForEach([&](const T& each) { names.push_back(each.name); });
    return names;
}
}

// Whatever is created before the delay is over belongs to the baseline and isn't told as growth.
void MemoryLeakProbe::Start() { _nextSample = Time::Unscaled() + baselineDelay; }

void MemoryLeakProbe::Update() {
    if (Time::Unscaled() < _nextSample) return;
    // Counted from now rather than from the time that was due, so a long freeze is followed by one
    // sample and not by several in a row.
    _nextSample = Time::Unscaled() + sampleInterval;
    Counts counts;
    for (size_t kind = 0; kind < KindCount; ++kind) counts[kind] = Tracked[kind].count();
    // Gives the old value, which is false just once: the first sample falls through and is stored,
    // and all later ones are reported.
    if (std::exchange(_hasBaseline, true)) return Report(counts);
    _baselineCounts = _lastCounts = counts;
    _baselineBytes = AllocatedBytes();
    LogInfo("[MemoryLeakProbe] Baseline captured: native {}", Size(_baselineBytes));
}

void MemoryLeakProbe::Report(const Counts& counts) {
    int64_t bytes = AllocatedBytes();
    // The total is in MB, but the change behind it is in bytes.
    std::string text = fmt::format("[MemoryLeakProbe] #{}  native {} ({})", ++_sampleIndex, Size(bytes),
                                   Change(bytes - _baselineBytes));
    bool grows = false;
    for (size_t kind = 0; kind < KindCount; ++kind) {
        // With a baseline of 100, then 130 and now 120, a kind is listed with +20 since the
        // baseline and -10 since the last sample. At 100 or fewer it is left out, even if it has
        // just grown.
        int since = counts[kind] - _baselineCounts[kind], sinceLast = counts[kind] - _lastCounts[kind];
        if (since <= 0) continue;
        grows = true;
        text += fmt::format("\n    {:16}{:7}   since baseline {:>8}   since last {:>8}", Tracked[kind].name,
                            counts[kind], Change(since), Change(sinceLast));
    }
    if (!grows) text += "\n    Nothing piles up.";
    _lastCounts = counts;
    LogInfo("{}", text);
}

void MemoryLeakProbe::DumpNames() {
    std::vector<std::string> objects;
    int inScene = 0;
    for (const GameObject* object : AllObjects()) {
        objects.push_back(object->name);
        // Adds 1 for an object whose scene has a name. Objects without a scene, or in a nameless
        // one, count as detached.
        inScene += object->GetScene() && !object->GetScene()->name.empty();
    }
    LogNames("GameObject", objects,
             fmt::format("  (in a scene: {}, detached: {})", inScene, int(objects.size()) - inScene));
    LogNames("Mesh", NamesOfLiving<Mesh>());
    LogNames("RenderTexture", NamesOfLiving<RenderTexture>());
}

// "Step 12" and "Step 3" are both "Step*".
std::string MemoryLeakProbe::StripTrailingDigits(const std::string& name) {
    size_t end = name.find_last_not_of("0123456789_ ");
    // A name of nothing but digits, spaces and underscores, such as "42", stays whole, or all of
    // these would become a bare "*". A name with nothing to strip gets no star.
    return end == name.npos || end + 1 == name.size() ? name : name.substr(0, end + 1) + "*";
}
