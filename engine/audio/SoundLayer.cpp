/*
 * Reads one JSON object into a SoundLayer and stops with an error at the value that is wrong. The
 * constructor walks the members: one of them must name the source, and the numbers go through a
 * table of member pointers to ReadValue. Nothing is drawn at random here: a range keeps both its
 * ends until SoundRecipe or SoundEvent draws from it. A "sound" source loads another recipe, whose
 * layers come through this same constructor before the outer one is done.
 */
#include "engine/audio/SoundLayer.h"

#include "engine/audio/SoundRecipe.h"
#include "engine/math/Scalar.h"
#include "engine/objects/Assets.h"

#include <algorithm>
#include <fmt/ranges.h>

namespace {

// The position of the text in `names` becomes the enum's value, so the names must stand in the
// order in which the enum declares them: "pink" is at 1 and gives Noise::Pink.
template <class T>
T Choose(const Json& json, std::initializer_list<const char*> names) {
    int i = 0;
    for (const char* name : names) {
        if (json.AsText() == name) return T(i);
        ++i;
    }
    json.Fail(fmt::format("'{}' is not one of {}", json.AsText(), fmt::join(names, ", ")));
}

// Brings all three ways of writing a number into one form, a list of keys. 440 becomes {0, 440,
// 440}, [430, 450] becomes {0, 430, 450}, and {"0": 880, "0.2": [430, 450]} becomes two keys, at 0
// and 0.2 s.
SoundLayer::Value ReadValue(const Json& json) {
    auto range = [](const Json& value, float time) -> SoundLayer::Value::Key {
        if (!value.IsList()) return {time, float(value.AsReal()), float(value.AsReal())};
        if (value.Elements().size() != 2) value.Fail("a range has two numbers");
        return {time, float(value.Elements()[0].AsReal()), float(value.Elements()[1].AsReal())};
    };
    SoundLayer::Value value;
    if (!json.IsObject()) {
        value.keys = {range(json, 0)};
        return value;
    }
    for (auto& [time, at] : json.GetMembers()) {
        char* end = nullptr;
        float seconds = std::strtof(time.c_str(), &end);
        // strtof stops at the first character it can't use, so `*end` catches "0.2s"; an empty
        // name leaves `end` on the terminator and needs its own test. Times must rise strictly,
        // which also refuses the same time written twice. IsSet() comes before back(), as the
        // first key has none before it.
        if (time.empty() || *end || (value.IsSet() && seconds <= value.keys.back().time))
            at.Fail("the times of a curve must be numbers in ascending order");
        value.keys.push_back(range(at, seconds));
    }
    // Without this, {} would give a Value that counts as not set, and the default would be used
    // without a word.
    if (!value.IsSet()) json.Fail("a curve needs a number");
    return value;
}

// "A3 C#4+E4 -"
std::vector<std::vector<float>> ReadNotes(const Json& json) {
    // The outer list is what follows in time, the inner one what sounds together. "A3 C#4+E4 -"
    // gives {220}, {277.2, 329.6} and {}.
    std::vector<std::vector<float>> chords;
    const std::string& text = json.AsText();
    for (size_t i = 0; i < text.size();) {
        if (text[i] == ' ') {
            ++i;
            continue;
        }
        // Added before anything is read, so that "-" leaves an empty chord: it takes its turn in
        // the repetitions but starts no event.
        std::vector<float>& chord = chords.emplace_back();
        for (; i < text.size() && text[i] != ' '; ++i) {
            if (text[i] == '-' || text[i] == '+') continue;
            // Half tones from the A of the same octave. Octaves begin at C, so C to G lie below
            // their A and only B lies above it: C4 is 9 below A4.
            static constexpr int fromA[] = {0, 2, -9, -7, -5, -4, -2}; // A to G
            if (text[i] < 'A' || text[i] > 'G') json.Fail(fmt::format("'{}' is not a note", text.substr(i)));
            // The letter and its sharp or flat are stepped over here, the octave's digit by the
            // loop itself. C#4 is -9 + 1 + 0 = -8 half tones, and 440 * 2^(-8/12) is 277.2 Hz.
            int halfTones = fromA[text[i++] - 'A'];
            if (i < text.size() && (text[i] == '#' || text[i] == 'b')) halfTones += text[i++] == '#' ? 1 : -1;
            if (i >= text.size() || text[i] < '0' || text[i] > '9') json.Fail("a note needs its octave: A4");
            halfTones += 12 * (text[i] - '4');
            chord.push_back(440 * Pow(2, float(halfTones) / 12));
        }
    }
    // An empty list means "no notes" to AddLayer, which would then play the layer once with a tone
    // that was never set.
    if (chords.empty()) json.Fail("there are no notes");
    return chords;
}
}

SoundLayer::SoundLayer(const Json& json) {
    // `origin` is None until the first source is met, so a second one fails whatever its kind and
    // wherever it stands.
    auto begin = [&](const Json& value, Origin wanted) {
        if (origin != Origin::None) value.Fail("a layer has only one source");
        origin = wanted;
    };
    // Names whose values are read in the same way. "tone" and "pluck" are not among them, as they
    // also take notes and set the origin.
    const std::pair<const char*, Value SoundLayer::*> values[] = {{"detune", &SoundLayer::detune},
                                                                  {"fm", &SoundLayer::fm},
                                                                  {"fmRatio", &SoundLayer::fmRatio},
                                                                  {"vibrato", &SoundLayer::vibrato},
                                                                  {"vibratoRate", &SoundLayer::vibratoRate},
                                                                  {"pitch", &SoundLayer::pitch},
                                                                  {"at", &SoundLayer::at},
                                                                  {"attack", &SoundLayer::attack},
                                                                  {"hold", &SoundLayer::hold},
                                                                  {"decay", &SoundLayer::decay},
                                                                  {"volume", &SoundLayer::volume},
                                                                  {"tremolo", &SoundLayer::tremolo},
                                                                  {"tremoloRate", &SoundLayer::tremoloRate},
                                                                  {"flutter", &SoundLayer::flutter},
                                                                  {"lowPass", &SoundLayer::lowPass},
                                                                  {"highPass", &SoundLayer::highPass},
                                                                  {"bandPass", &SoundLayer::bandPass},
                                                                  {"resonance", &SoundLayer::resonance},
                                                                  {"drive", &SoundLayer::drive},
                                                                  {"pan", &SoundLayer::pan},
                                                                  {"times", &SoundLayer::times},
                                                                  {"every", &SoundLayer::every},
                                                                  {"fade", &SoundLayer::fade}};

    for (auto& [key, value] : json.GetMembers()) {
        if (key == "tone" || key == "pluck") {
            begin(value, key == "tone" ? Origin::Tone : Origin::Pluck);
            // Text fills `notes`, anything else fills `tone`. The other one stays empty, and
            // AddLayer tells the two cases apart by that.
            if (value.IsText())
                notes = ReadNotes(value);
            else
                tone = ReadValue(value);
        } else if (key == "noise") {
            begin(value, Origin::Noise);
            noise = Choose<Noise>(value, {"white", "pink", "brown"});
        } else if (key == "ring") {
            begin(value, Origin::Ring);
            for (const Json& partial : value.Elements()) ring.push_back(float(partial.AsReal()));
            if (ring.empty()) value.Fail("a body needs a tone to ring with");
        } else if (key == "sound") {
            begin(value, Origin::Sound);
            std::string file = Assets::FindFile(value.AsText(), {".json"});
            if (file.empty()) value.Fail(fmt::format("there is no sound '{}'", value.AsText()));
            // This can come back here for the layers of the other sound. Load counts how deep it
            // is, which ends a circle of sounds.
            sound = SoundRecipe::Load(file);
        } else if (key == "speech") {
            begin(value, Origin::Speech);
            speech = value.AsText();
        } else if (key == "wave") {
            // A wave is no source: a layer with nothing but a wave still fails at the end.
            wave = Choose<Wave>(value, {"sine", "triangle", "square", "saw"});
        } else {
            auto known =
                std::find_if(std::begin(values), std::end(values), [&](auto& v) { return key == v.first; });
            // An unknown name is an error, so that a misspelt one isn't lost in silence.
            if (known == std::end(values)) value.Fail(fmt::format("a layer has no '{}'", key));
            this->*(known->second) = ReadValue(value);
        }
    }
    if (origin == Origin::None) json.Fail("a layer needs a tone, noise, ring, pluck, sound or speech");
}
