#include "game/devtools/AudioLevelProbe.h"
#include "game/devtools/MemoryLeakProbe.h"

#include "engine/audio/AudioListener.h"
#include "engine/base/Log.h"
#include "engine/geometry/Mesh.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/audio/SoundFX.h"

#include <doctest/doctest.h>

namespace {

struct Laboratory {
    std::string log;
    LogListener listener{[this](LogLevel, std::string_view text) { log.append(text) += '\n'; }};
    Peer peer{{}};
    Peer::Scope scope{peer};

    void Run(double seconds) {
        for (; seconds > 0; seconds -= 0.05) peer.Frame(0.05);
    }
    int Count(std::string_view text) const {
        int count = 0;
        for (size_t at = 0; (at = log.find(text, at)) != log.npos; ++at) ++count;
        return count;
    }
};
}

TEST_CASE("the audio probe says how each sound was played and how loud it was") {
    Laboratory lab;
    GameObject::Create("Ears").Add<AudioListener>();
    GameObject::Create("Probe").Add<AudioLevelProbe>();
    auto sound =
        std::make_shared<SoundDefinition>(*Assets::Load<SoundDefinition>("SoundFX/Facility/DoorOpen"));
    sound->mixerGroup = nullptr;
    SoundFX::PlayAt(sound, {3, 0, 4});
    lab.Run(1);
    SoundFX::PlayAt(sound, {3, 0, 4});
    lab.Run(3);
    INFO(lab.log);
    CHECK(lab.Count("[AudioLevelProbe] no mixer") == 1);
    CHECK(lab.Count("attached to 64 pool voices") == 1);
    CHECK(lab.Count("[AudioLevelProbe] #") == 2);
    CHECK(lab.Count("group=<NULL - BYPASSES MIXER>") == 2);
    CHECK(lab.Count("| listener='Ears' dist=5.0m") == 2);
    CHECK(lab.Count("    SOURCE  rms=-140.00 dB  peak=-140.00 dB") == 2); // there is no sound card
}

TEST_CASE("the memory probe shows what has piled up since it began") {
    Laboratory lab;
    MemoryLeakProbe& probe = GameObject::Create("Probe").Add<MemoryLeakProbe>();
    lab.Run(6);
    CHECK(lab.Count("Baseline captured: native ") == 1);
    std::vector<std::shared_ptr<Mesh>> meshes(5);
    for (auto& mesh : meshes) mesh = std::make_shared<Mesh>();
    for (int i = 0; i < 1200; ++i) GameObject::Create(fmt::format("Egg_{}", i));
    lab.Run(5);
    INFO(lab.log);
    CHECK(lab.Count("since baseline       +5   since last       +5") == 1);
    CHECK(lab.Count("since baseline   +1,200   since last   +1,200") == 1);
    meshes.clear();
    lab.Run(5);
    CHECK(lab.Count("    Mesh ") == 1);
    CHECK(lab.Count("since baseline   +1,200   since last        0") == 1);
    probe.DumpNames();
    CHECK(lab.Count("\n       1200  Egg*\n") == 1);

    CHECK(MemoryLeakProbe::StripTrailingDigits("Step 12") == "Step*");
    CHECK(MemoryLeakProbe::StripTrailingDigits("Step (12)") == "Step (12)");
    CHECK(MemoryLeakProbe::StripTrailingDigits("12") == "12");
}
