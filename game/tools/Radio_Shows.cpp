/*
 * Shows the radio's state on its mesh and display. Update calls these methods after Tune, so they
 * read the current _chosen and _playing. The moving parts all go through Bend, which remembers
 * each part's goal and can therefore be called every frame.
 */
#include "engine/audio/AudioSource.h"
#include "engine/data/Unicode.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/SkinnedMeshRenderer.h"
#include "engine/ui/canvas/UiText.h"
#include "game/tools/Radio.h"

#include <algorithm>

// Moves a part towards a weight; the first time, at once.
void Radio::Bend(Part part, float weight, float seconds, Ease ease) {
    // These follow the order of Part, where PowerButton comes after StationCount buttons. A change
    // to either needs the same change here.
    constexpr const char* Names[] = {"Button1",     "Button2", "Button3", "Button4",
                                     "PowerButton", "Antenna", "Speaker"};
    Bent& bent = _parts[part];
    if (bent.shape < 0) bent.shape = bodyMesh->FindShape(Names[part]);
    float before = std::exchange(bent.goal, weight);
    // An unchanged goal must leave before Cancel, or each frame would restart the motion.
    if (before == weight) return;
    bent.motion.Cancel();
    // A goal of -1 means never set, so weights mustn't be negative.
    if (before < 0 || seconds <= 0) return bodyMesh->SetShape(bent.shape, weight);
    bent.motion =
        StartTween(gameObject, bodyMesh->Shape(bent.shape), weight, seconds,
                   [this, shape = bent.shape](float now) { bodyMesh->SetShape(shape, now); }, {.ease = ease});
}

void Radio::ShowControls() {
    constexpr float Press = 0.055f, Release = 0.11f; // seconds
    for (int i = 0; i < StationCount; ++i) {
        // The chosen station's button stays down even while the radio is off.
        bool isDown = i == _chosen.station;
        Bend(Part(Button1 + i), isDown ? 100 : 0, isDown ? Press : Release, Ease::OutQuad);
    }
    Bend(PowerButton, _chosen.on ? 100 : 0, Press, Ease::OutQuad);
    if (holder)
        Bend(Antenna, 0, 0.22f, Ease::InOutQuad); // out of its holder's face
    else
        Bend(Antenna, antennaExtendedWeight, 0.45f, Ease::OutBack);
}

// The cone follows the sound, especially the low notes.
void Radio::MoveSpeaker() {
    constexpr float Attack = 0.02f, Release = 0.09f, BassWeighting = 0.8f;
    float loudness = 0;
    if (_playing && !_waits) {
        float samples[256], sum = 0;
        source->ReadOutput(samples);
        for (float sample : samples) {
            // A simple low-pass: each sample moves _bass about a quarter of the way (1 - 0.752),
            // and it carries over between frames.
            _bass += (sample - _bass) * (1 - 0.94f * BassWeighting);
            float heard = Lerp(sample, _bass, BassWeighting);
            sum += heard * heard;
        }
        loudness = Clamp01(Sqrt(sum / 256) / speakerFullScaleRms);
    }
    float goal = SmoothStep(0, 1, loudness);
    // The exponential makes the speed independent of the frame rate; the cone rises faster than it
    // falls.
    _loudness += (goal - _loudness) * (1 - Exp(-Time::Delta() / (goal > _loudness ? Attack : Release)));
    // Tiny values become exactly 0, so a silent cone keeps one goal and Bend has nothing to do.
    Bend(Speaker, _loudness < 0.001f ? 0 : 100 * _loudness, 0, Ease::Linear);
}

// The station's name, in six letters; a longer one scrolls after a while.
void Radio::ShowStation() {
    constexpr size_t Width = 6, Gap = 5;
    constexpr double HoldSeconds = 1.4, LettersPerSecond = 4;
    constexpr float FadeSeconds = 0.12f;
    float alpha = stationDisplay->color.a;
    stationDisplay->color.a = _chosen.on ? MoveTowards(alpha, 1, Time::Delta() / FadeSeconds) : 0;
    if (!_chosen.on) return;

    std::u32string name = ToUtf32(UpperCase(StationLabel()));
    if (name != _name) {
        _name = name;
        _nameSince = Time::Now();
    }
    size_t first = 0;
    if (name.size() <= Width) {
        // Four letters get one space before and one after.
        name.insert(0, (Width - name.size()) / 2, U' ');
        name.resize(Width, U' ');
    } else {
        name.append(Gap, U' ');
        // Eight letters and the gap make 13. Scrolling begins after 1.4 seconds, and 3.25 seconds
        // later the name is back at its start and holds again.
        first = size_t(std::max(Time::Now() - _nameSince - HoldSeconds, 0.0) * LettersPerSecond);
        if (first >= name.size()) first = 0, _nameSince = Time::Now();
    }
    std::u32string window;
    for (size_t i = 0; i < Width; ++i) window += name[(first + i) % name.size()];
    stationDisplay->text = ToUtf8(window);
}
