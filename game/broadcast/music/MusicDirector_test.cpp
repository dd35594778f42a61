/*
 * Runs the music prefab frame by frame and checks what can be heard, as a string of clip names and
 * volumes. The cases cover calm and tense music, moments with their endings, and a radio competing
 * with the score. Each starts from a new Hall and lets the first calm track arrive before it
 * interferes.
 */
#include "game/broadcast/music/MusicDirector.h"

#include "engine/audio/AudioListener.h"
#include "engine/audio/AudioSource.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/broadcast/music/MusicSource.h"

#include <doctest/doctest.h>

namespace {

// The game's own music and its director, in an empty place.
struct Hall {
    // The order of these members matters: the scope needs the peer, and the object is created
    // within the scope.
    Peer peer{{}};
    Peer::Scope scope{peer};
    GameObject& event = GameObject::Create("angry egg");

    Hall() {
        GameObject::Create("ears").Add<AudioListener>();
        for (Transform* child : Assets::LoadTemplate("Prefabs/Systems/Sound")->transform.Children())
            if (child->gameObject.name == "Music") Instantiate(child->gameObject);
        Run(0.1f);
    }
    void Run(float seconds) {
        // Steps of a tenth of a second, rounded up: 0.25 takes three frames.
        for (float t = 0; t < seconds; t += 0.1f) peer.Frame(0.1);
    }
    std::string WaitForMusic() { // which comes some minutes after the last
        // Gives up after 361 seconds. The five seconds that follow let the fade-in finish, so that
        // volumes can be compared.
        for (int i = 0; i < 361 && Playing().empty(); ++i) Run(1);
        Run(5);
        return Playing();
    }
    // What is playing, the loudest layer first, with its volume in tenths.
    std::string Playing() {
        std::vector<AudioSource*> sources;
        // Layers at 0.05 or less count as silent, so a foreground that is faded out doesn't show.
        for (AudioSource* source : GameObject::FindAll<AudioSource>())
            if (source->IsPlaying() && source->volume > 0.05f) sources.push_back(source);
        std::stable_sort(sources.begin(), sources.end(),
                         [](auto* a, auto* b) { return a->volume > b->volume; });
        std::string names;
        // A clip "Wonder" at 0.98 becomes "Wonder10 ", because 9.8 + 0.5 is cut to 10. The space
        // after each name counts in comparisons.
        for (AudioSource* source : sources)
            names += fmt::format("{}{} ", source->clip->name, int(source->volume * 10 + 0.5f));
        return names;
    }
    bool IsTense() {
        std::string playing = Playing();
        return playing.starts_with("Underneath") || playing.starts_with("Pressure");
    }
    void SetTense(bool tense) { MusicDirector::SetTense(*event.Get<AudioSource>(), tense); }
};
}

TEST_CASE("music comes in quiet hours, turns tense with the egg, and leaves again") {
    Hall hall;
    hall.event.Add<AudioSource>();
    CHECK(hall.Playing() == "");
    std::string calm = hall.WaitForMusic();
    CHECK(calm.find(' ') == calm.size() - 1); // one layer, because nobody is working here
    CHECK(!hall.IsTense());

    hall.SetTense(true);
    hall.Run(0.9f);
    // Only the first letters are compared, since the volume behind the name is changing.
    CHECK(hall.Playing().find(calm.substr(0, 3)) != std::string::npos); // one fades into the other
    hall.Run(2);
    CHECK(hall.IsTense());
    CHECK(hall.Playing().find("Drums10") != std::string::npos);
    hall.Run(120);
    CHECK(hall.IsTense());
    hall.SetTense(false);
    hall.Run(4);
    CHECK(hall.IsTense());
    // The drums go first, while the tense background holds on for some seconds more.
    CHECK(hall.Playing().find("Drums") == std::string::npos);
    hall.Run(10);
    CHECK(!hall.IsTense());
    CHECK(hall.Playing() != "");
}

TEST_CASE("moments have music of their own, and interrupted music continues afterwards") {
    Hall hall;
    std::string calm = hall.WaitForMusic();
    MusicDirector::PlayMoment(MusicMoment::None);
    // None does nothing. The delay of 2 seconds leaves a silence, which is checked at 1.8.
    MusicDirector::PlayMoment(MusicMoment::GatewayOpened, 2);
    hall.Run(1.8f);
    CHECK(hall.Playing() == "");
    hall.Run(3);
    CHECK(hall.Playing() == "Wonder10 ");
    hall.Run(33);
    // The same track at the same volume as before the moment: the displaced calm music.
    CHECK(hall.Playing() == calm);
    MusicDirector::PlayMoment(MusicMoment::KeypadUnlocked); // over the calm music, from its first note
    hall.Run(0.5f);
    CHECK(hall.Playing().starts_with("Unlocked10 "));
    MusicDirector::PlayMoment(MusicMoment::CookedEnding);
    hall.Run(300);
    CHECK(hall.Playing() == "Supper10 ");
    MusicDirector::PlayMoment(MusicMoment::GatewayOpened);
    hall.Run(10);
    CHECK(hall.Playing() == "Supper10 "); // nothing comes after the end
}

TEST_CASE("a radio nearby silences the score, a tense score silences the radio") {
    Hall hall;
    hall.event.Add<AudioSource>();
    hall.WaitForMusic();
    GameObject& object = GameObject::Create("radio");
    // Inactive until clip, loop and position are in place, so that the radio starts complete.
    object.SetActive(false);
    auto& speaker = object.Add<AudioSource>();
    speaker.clip = Assets::Load<AudioClip>("Sounds/Music/Lunch");
    speaker.loop = true;
    auto& radio = object.Add<MusicSource>();
    object.transform.SetPosition({3, 0, 0});
    object.SetActive(true);
    radio.SetPlaying(true);
    hall.Run(3);
    CHECK(hall.Playing() == "Lunch10 ");
    // At 3 metres the radio is within its silent radius of 6; at 40 it is beyond 30 and leaves the
    // score at full gain.
    object.transform.SetPosition({40, 0, 0});
    hall.Run(1);
    CHECK(hall.Playing() != "Lunch10 ");
    hall.SetTense(true);
    object.transform.SetPosition({3, 0, 0});
    hall.Run(5);
    CHECK(hall.IsTense());
    // The tense duck of 0.2 times a full fade level and a base volume of 1.
    CHECK(speaker.volume == doctest::Approx(0.2f));
    radio.SetPlaying(false);
    // Longer than the fade-out of 1.5 seconds, after which the source is stopped and not just
    // silent.
    hall.Run(2);
    CHECK(!speaker.IsPlaying());
}
