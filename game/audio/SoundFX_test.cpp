#include "game/audio/SoundFX.h"

#include "engine/audio/Audio.h"
#include "engine/audio/AudioListener.h"
#include "engine/audio/AudioMixer.h"
#include "engine/audio/SourceFilters.h"
#include "engine/base/Log.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/physics/BoxCollider.h"
#include "game/audio/AmbianceManager.h"
#include "game/audio/AudioEffectController.h"
#include "game/audio/AudioGainFilter.h"
#include "game/audio/BotMotorLoop.h"
#include "game/audio/VoiceEffectZone.h"
#include "game/audio/WorldAudioDucker.h"

#include <doctest/doctest.h>

namespace {

struct Room {
    Peer peer{{}};
    Peer::Scope scope{peer};
    std::string log;
    LogListener listener{[this](LogLevel, std::string_view line) { log += std::string(line) + "\n"; }};
    AudioListener& ears = GameObject::Create("ears").Add<AudioListener>();

    Sound Make(int priority = 128, float maxDistance = 25, const char* clip = "Sounds/Machines/Alarm") {
        auto sound = std::make_shared<SoundDefinition>();
        sound->name = fmt::format("sound{}", priority);
        sound->clips = {Assets::Load<AudioClip>(clip)};
        sound->priority = priority;
        sound->maxDistance = maxDistance;
        return sound;
    }
    void Run(float seconds) {
        for (float t = 0; t < seconds; t += 0.02f) peer.Frame(0.02);
    }
};
}

TEST_CASE("a full pool gives its voices to the more important sounds") {
    Room room;
    std::vector<SoundHandle> usual;
    for (int i = 0; i < SoundFX::PoolSize; ++i)
        usual.push_back(SoundFX::PlayOneShotWithHandle(room.Make(128)));
    CHECK(usual.back().IsPlaying());

    CHECK(!SoundFX::PlayOneShotWithHandle(room.Make(200)).IsValid()); // less important: dropped
    SoundHandle equal = SoundFX::PlayOneShotWithHandle(room.Make(128));
    CHECK(equal.voiceIndex == 1); // the first of the least important ones makes room
    CHECK(!usual[0].IsValid());
    usual[0].Stop(); // a stale handle does nothing
    CHECK(equal.IsPlaying());

    for (SoundHandle& handle : usual) handle.Stop();
    equal.Stop();
    for (int i = 0; i < SoundFX::PoolSize; ++i) SoundFX::PlayLoopAt(room.Make(i), {float(i % 20), 0, 0});
    CHECK(!SoundFX::PlayOneShotWithHandle(room.Make(0)).IsValid());
    CHECK(room.log.find("Every voice is an audible loop") != std::string::npos);
    room.ears.transform.SetPosition({-20, 0, 0}); // loops that are out of hearing now make room
    CHECK(SoundFX::PlayOneShotWithHandle(room.Make(0)).voiceIndex == 7);
}

TEST_CASE(
    "sounds that nobody hears or that have just started don't start, and a fifth loop has to be nearer") {
    Room room;
    Sound step = room.Make();
    step->retriggerCooldown = 0.5f;
    SoundHandle first = SoundFX::PlayOneShotWithHandle(step);
    CHECK(first.IsValid());
    room.Run(0.2f);
    CHECK(!SoundFX::PlayOneShotWithHandle(step).IsValid());
    room.Run(0.32f);
    CHECK(SoundFX::PlayOneShotWithHandle(step).IsValid());

    CHECK(SoundFX::IsListenerInRange({24, 0, 0}, 25));
    CHECK(!SoundFX::IsListenerInRange({26, 0, 0}, 25));
    CHECK(SoundFX::IsListenerInRange({26, 0, 0}, 0));

    Sound hum = room.Make();
    std::vector<SoundHandle> hums;
    for (int i = 1; i <= 4; ++i) hums.push_back(SoundFX::PlayLoopAt(hum, {float(i), 0, 0}));
    CHECK(!SoundFX::PlayLoopAt(hum, {5, 0, 0}).IsValid());
    CHECK(SoundFX::PlayLoopAt(hum, {0.5f, 0, 0}).IsValid());
    CHECK(!hums[3].IsValid());
    room.ears.transform.SetPosition(Vector3::One() * NAN); // whatever sent it there, the game goes on
    CHECK(SoundFX::PlayLoopAt(hum, {0.2f, 0, 0}).IsValid());
}

TEST_CASE("a sound follows its target, fades, ends with it, and holds during a pause") {
    Room room;
    GameObject& robot = GameObject::Create("robot");
    SoundHandle motor = SoundFX::PlayLoopAttached(room.Make(), robot.transform);
    SoundHandle click = SoundFX::PlayOneShotWithHandle(room.Make(0, 0, "Sounds/Interface/Deny"));
    Audio::SetPaused(true);
    room.Run(2);
    CHECK(click.IsPlaying()); // a sound of the world waits for the end of the pause
    Audio::SetPaused(false);
    room.Run(2);
    CHECK(!click.IsValid());

    SoundHandle fading = SoundFX::PlayLoop(room.Make());
    fading.Stop(0.5f);
    room.Run(0.4f);
    CHECK(fading.IsValid());
    room.Run(0.2f);
    CHECK(!fading.IsValid());

    CHECK(motor.IsPlaying());
    DestroyNow(robot);
    room.Run(0.04f);
    CHECK(!motor.IsValid());
}

TEST_CASE("a loop that is cut off isn't louder at its end") {
    Room room;
    float peak = 0;
    Audio::Record([&](const float* stereo, int frames) {
        for (int i = 0; i < 2 * frames; ++i) peak = Max(peak, Abs(stereo[i]));
    });
    Sound hum = room.Make();
    hum->mixerGroup = AudioMixer::Main().Groups("Master/World/Sfx").front();
    AudioMixer::Main().Set("SfxVolume", -80);
    room.Run(0.2f);
    SoundHandle loop = SoundFX::PlayLoop(hum);
    room.Run(0.5f);
    loop.Stop();
    room.Run(0.2f);
    CHECK(peak < 0.001f);
    Audio::Record(nullptr);
}

TEST_CASE("a motor is heard while it is busy and near, and does not stutter in between") {
    Room room;
    GameObject& robot = GameObject::Create("robot");
    robot.SetActive(false);
    auto& motor = robot.Add<BotMotorLoop>();
    motor.loop = room.Make();
    robot.SetActive(true);
    auto drive = [&](float activity, bool mayPlay = true) {
        for (int i = 0; i < 50; ++i) {
            motor.Drive(activity, mayPlay);
            room.peer.Frame(0.02);
        }
        for (AudioSource* source : GameObject::FindAll<AudioSource>())
            if (source->IsPlaying()) return source->pitch;
        return 0.0f;
    };
    CHECK(drive(0.05f) == 0); // not enough to wake it
    CHECK(drive(1) == doctest::Approx(1.2f).epsilon(0.01));
    CHECK(drive(0.05f) > 0); // enough to keep it going
    CHECK(drive(0.01f) == 0);
    CHECK(drive(1) > 0);
    CHECK(drive(1, false) == 0);
    robot.transform.SetPosition({31, 0, 0});
    CHECK(drive(1) == 0);
}

TEST_CASE("the strongest claim on the world's sound counts") {
    Room room;
    GameObject& object = GameObject::Create("ducker");
    object.SetActive(false);
    auto& ducker = object.Add<WorldAudioDucker>();
    for (const Type::Field& field : ducker.GetClass().Fields())
        if (field.name == std::string("_mixer"))
            field.type().ReadJson(Json("Settings/Mixer"), reinterpret_cast<char*>(&ducker) + field.offset,
                                  {});
    object.SetActive(true);
    auto& menu = GameObject::Create("menu").Add<AudioSource>();
    auto& pill = GameObject::Create("pill").Add<AudioSource>();
    auto value = [](const char* name) { return *AudioMixer::Main().Get(name); };

    ducker.Duck(menu, 0.5f, 0.5f, 0);
    ducker.Duck(pill, 1, 0, 1, 0);
    room.Run(0.1f);
    CHECK(value("WorldVolume") == doctest::Approx(-6.02f).epsilon(0.001));
    CHECK(value("WorldLowpassCutoff") == doctest::Approx(4450).epsilon(0.001));
    CHECK(value("WorldHighpassCutoff") == doctest::Approx(1400));
    ducker.Release(menu, 1);
    room.Run(0.25f);
    CHECK(value("WorldVolume") == doctest::Approx(20 * std::log10(0.75)).epsilon(0.05));
    room.Run(0.5f);
    CHECK(value("WorldVolume") == 0);
}

TEST_CASE("every sound of the registry has its clips") {
    Room room;
    const SoundFXRegistry* registry = SoundFXRegistry::Instance();
    REQUIRE(registry);
    for (size_t i = 0; i < registry->Sounds().size(); ++i) {
        const Sound& sound = registry->Sounds()[i];
        CAPTURE(sound->name);
        for (auto& clip : sound->clips) CHECK(clip);
        CHECK(sound->PickClip());
        CHECK(registry->GetId(sound.get()) == i + 1);
        CHECK(registry->Resolve(uint16_t(i + 1)) == sound);
    }
    CHECK(!registry->Resolve(0));
    CHECK(!registry->Resolve(uint16_t(registry->Sounds().size() + 1)));
}

TEST_CASE("a voice sounds like its room, and muffled through a wall") {
    Room room;
    auto zone = [](float x, const char* preset, int priority) {
        GameObject& object = GameObject::Create(preset);
        object.SetActive(false);
        object.transform.SetPosition({x, 0, 0});
        object.Add<BoxCollider>().SetBox({}, {10, 10, 10});
        object.Get<BoxCollider>()->SetTrigger(true);
        object.SetLayer(Layers::IgnoreRaycast);
        auto& made = object.Add<VoiceEffectZone>();
        made.zoneCollider = object.Get<BoxCollider>();
        made.profile = std::make_shared<VoiceEffectProfile>();
        TypeOf<ReverbPreset>().ReadJson(Json(preset), &made.profile->reverbPreset, {});
        made.priority = priority;
        object.SetActive(true);
    };
    zone(20, "Cave", 1);
    zone(20, "Bathroom", 2); // the more important one counts
    GameObject& mouth = GameObject::Create("mouth");
    mouth.transform.SetPosition({3, 0, 0});
    auto& voice = mouth.Add<AudioEffectController>();
    room.Run(0.5f);
    CHECK(!voice.IsOccluded());
    CHECK(mouth.Get<ReverbFilter>()->settings.IsSilent());
    CHECK(mouth.Get<LowPassFilter>()->cutoff == 22000);

    GameObject& wall = GameObject::Create("wall");
    wall.transform.SetPosition({1.5f, 0, 0});
    auto& boards = wall.Add<BoxCollider>();
    boards.SetBox({}, {0.2f, 3, 3});
    boards.SetTrigger(true); // the reach of a desk, say
    room.Run(1);
    CHECK(!voice.IsOccluded());
    boards.SetTrigger(false);
    room.Run(1);
    CHECK(voice.IsOccluded());
    CHECK(mouth.Get<LowPassFilter>()->cutoff == doctest::Approx(900).epsilon(0.01));
    CHECK(mouth.Get<AudioSource>()->volume == doctest::Approx(0.6f).epsilon(0.01));

    DestroyNow(wall);
    mouth.transform.SetPosition({20, 0, 0});
    room.ears.transform.SetPosition({21, 0, 0});
    room.Run(2);
    CHECK(mouth.Get<ReverbFilter>()->settings.decayTime ==
          doctest::Approx(SettingsOf(ReverbPreset::Bathroom).decayTime).epsilon(0.01));

    auto robot = std::make_shared<VoiceEffectProfile>();
    robot->useDistortion = true;
    voice.SetOverride(robot, true);
    voice.SetGain(2);
    room.Run(1);
    CHECK(mouth.Get<DistortionFilter>()->IsEnabled());
    CHECK(!mouth.Get<ReverbFilter>()->settings.IsSilent()); // the room stays
    CHECK(mouth.Get<AudioGainFilter>()->Gain() == 2);
}

TEST_CASE("each room has its ambience, and one fades into the next") {
    Room room;
    auto zone = [&](float x, int priority, const char* clip) {
        GameObject& object = GameObject::Create("zone");
        object.SetActive(false);
        object.transform.SetPosition({x, 0, 0});
        object.Add<BoxCollider>().SetBox({}, {10, 10, 10});
        auto& made = object.Add<AmbianceZone>();
        made.zoneCollider = object.Get<BoxCollider>();
        made.priority = priority;
        made.profile = std::make_shared<AmbianceProfile>();
        made.profile->backgroundLoop = room.Make(40, 0, clip);
        made.profile->backgroundLoop->spatialBlend = 0;
        object.SetActive(true);
    };
    zone(0, 0, "Sounds/Machines/Hum");
    AmbianceProfile& first = *GameObject::Find<AmbianceZone>()->profile;
    zone(8, 1, "Sounds/Machines/Motor");
    GameObject::Create("air").Add<AmbianceManager>();
    auto heard = [] {
        std::string names;
        for (AudioSource* source : GameObject::FindAll<AudioSource>())
            if (source->IsPlaying()) names += fmt::format("{}{:.1f} ", source->clip->name, source->volume);
        return names;
    };
    room.Run(0.1f);
    CHECK(heard() == "Hum1.0 ");                   // at once, for the first time
    room.ears.transform.SetPosition({4.5f, 0, 0}); // in both: the second counts for more
    room.Run(0.75f);
    CHECK(heard() == "Hum0.5 Motor0.5 ");
    room.Run(1);
    CHECK(heard() == "Motor1.0 ");
    room.ears.transform.SetPosition({50, 0, 0});
    room.Run(1.6f);
    CHECK(heard() == "");

    // The very first foreground sound is already under way, at full volume.
    first.backgroundLoop = nullptr;
    first.foregrounds = room.Make(40, 0, "Sounds/Ambience/Lab");
    first.foregrounds->spatialBlend = 0;
    first.foregroundIntervalRange = {0.1f, 0.1f};
    room.ears.transform.SetPosition({});
    for (int i = 0; i < 250 && heard() == ""; ++i)
        room.Run(0.1f); // until then the next sound was scheduled outside any room
    CHECK(heard() == "Lab1.0 ");
    for (AudioSource* source : GameObject::FindAll<AudioSource>())
        if (source->IsPlaying()) CHECK(source->ClipTime() == doctest::Approx(10).epsilon(0.03));
}

TEST_CASE("doors sound from a source of their own, and muffled through a wall") {
    Room room;
    GameObject &door = GameObject::Create("door"), &wall = GameObject::Create("wall");
    door.transform.SetPosition({5, 0, 0});
    wall.transform.SetPosition({2, 0, 0});
    wall.Add<BoxCollider>().SetBox({}, {0.2f, 3, 3});
    Sound creak = room.Make(30, 40);
    creak->retriggerCooldown = 1;
    SoundFX::PlayOn(creak, door, true);
    AudioSource& source = *door.Get<AudioSource>();
    CHECK(source.maxDistance == 40);
    CHECK(source.priority == 30);
    room.Run(1.2f);
    CHECK(source.IsPlaying());
    CHECK(door.Get<LowPassFilter>()->cutoff < 1000);

    GameObject& other = GameObject::Create("other");
    SoundFX::PlayOn(creak, other);
    SoundFX::PlayOn(creak, other); // too soon
    SoundFX::PlayLoopOn(room.Make(10, 99), other, false, 2);
    room.Run(0.1f);
    CHECK(other.Get<AudioSource>()->loop);
    CHECK(other.Get<AudioSource>()->pitch == 2);
    CHECK(other.Get<AudioSource>()->maxDistance == 40); // stays as it was first set up
}
