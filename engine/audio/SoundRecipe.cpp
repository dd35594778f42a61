#include "engine/audio/SoundRecipe.h"

#include "engine/audio/mix/Voice.h"
#include "engine/math/Scalar.h"
#include "engine/objects/Assets.h"

#include <algorithm>
#include <fmt/format.h>
#include <numeric>

namespace {
constexpr int Step = 32; // frames between two looks at values that change
constexpr float SeamSeconds = 0.4f;

enum class Origin { None, Tone, Noise, Ring, Pluck, Sound };
enum class Wave { Sine, Triangle, Square, Saw };
enum class Noise { White, Pink, Brown };

template <class T>
T Choose(const Json& json, std::initializer_list<const char*> names) {
    int i = 0;
    for (const char* name : names) {
        if (json.AsText() == name) return T(i);
        ++i;
    }
    json.Fail(fmt::format("'{}' is none of {}", json.AsText(), fmt::join(names, ", ")));
}
}

// ---- Reading ----

struct SoundRecipe::Layer {
    Origin origin = Origin::None;
    Value tone;
    std::vector<std::vector<float>> notes; // the chords to play, in hertz
    Noise noise = Noise::White;
    std::vector<float> ring;
    std::shared_ptr<SoundRecipe> sound;

    Wave wave = Wave::Sine;
    Value detune, fm, fmRatio, vibrato, vibratoRate, pitch;
    Value at, attack, hold, decay, volume, tremolo, tremoloRate, flutter;
    Value lowPass, highPass, bandPass, resonance, drive, pan;
    Value times, every, fade;
};

SoundRecipe::Value SoundRecipe::ReadValue(const Json& json) {
    auto range = [](const Json& value, float time) -> Value::Key {
        if (!value.IsList()) return {time, float(value.AsReal()), float(value.AsReal())};
        if (value.Elements().size() != 2) value.Fail("a range has two numbers");
        return {time, float(value.Elements()[0].AsReal()), float(value.Elements()[1].AsReal())};
    };
    Value value;
    if (!json.IsObject()) {
        value.keys = {range(json, 0)};
        return value;
    }
    for (auto& [time, at] : json.GetMembers()) {
        char* end = nullptr;
        float seconds = std::strtof(time.c_str(), &end);
        if (time.empty() || *end || (value.IsSet() && seconds <= value.keys.back().time))
            at.Fail("the times of a course are numbers that grow");
        value.keys.push_back(range(at, seconds));
    }
    if (!value.IsSet()) json.Fail("a course needs a number");
    return value;
}

// "A3 C#4+E4 -"
std::vector<std::vector<float>> SoundRecipe::ReadNotes(const Json& json) {
    std::vector<std::vector<float>> chords;
    const std::string& text = json.AsText();
    for (size_t i = 0; i < text.size();) {
        if (text[i] == ' ') {
            ++i;
            continue;
        }
        std::vector<float>& chord = chords.emplace_back();
        for (; i < text.size() && text[i] != ' '; ++i) {
            if (text[i] == '-' || text[i] == '+') continue;
            static constexpr int fromA[] = {0, 2, -9, -7, -5, -4, -2}; // A to G
            if (text[i] < 'A' || text[i] > 'G') json.Fail(fmt::format("'{}' is no note", text.substr(i)));
            int halfTones = fromA[text[i++] - 'A'];
            if (i < text.size() && (text[i] == '#' || text[i] == 'b')) halfTones += text[i++] == '#' ? 1 : -1;
            if (i >= text.size() || text[i] < '0' || text[i] > '9') json.Fail("a note needs its octave: A4");
            halfTones += 12 * (text[i] - '4');
            chord.push_back(440 * Pow(2, float(halfTones) / 12));
        }
    }
    if (chords.empty()) json.Fail("there are no notes");
    return chords;
}

std::shared_ptr<const SoundRecipe::Layer> SoundRecipe::ReadLayer(const Json& json) {
    auto layer = std::make_shared<Layer>();
    auto begin = [&](const Json& value, Origin origin) {
        if (layer->origin != Origin::None) value.Fail("a layer has one origin");
        layer->origin = origin;
    };
    const std::pair<const char*, Value Layer::*> values[] = {{"detune", &Layer::detune},
                                                             {"fm", &Layer::fm},
                                                             {"fmRatio", &Layer::fmRatio},
                                                             {"vibrato", &Layer::vibrato},
                                                             {"vibratoRate", &Layer::vibratoRate},
                                                             {"pitch", &Layer::pitch},
                                                             {"at", &Layer::at},
                                                             {"attack", &Layer::attack},
                                                             {"hold", &Layer::hold},
                                                             {"decay", &Layer::decay},
                                                             {"volume", &Layer::volume},
                                                             {"tremolo", &Layer::tremolo},
                                                             {"tremoloRate", &Layer::tremoloRate},
                                                             {"flutter", &Layer::flutter},
                                                             {"lowPass", &Layer::lowPass},
                                                             {"highPass", &Layer::highPass},
                                                             {"bandPass", &Layer::bandPass},
                                                             {"resonance", &Layer::resonance},
                                                             {"drive", &Layer::drive},
                                                             {"pan", &Layer::pan},
                                                             {"times", &Layer::times},
                                                             {"every", &Layer::every},
                                                             {"fade", &Layer::fade}};

    for (auto& [key, value] : json.GetMembers()) {
        if (key == "tone" || key == "pluck") {
            begin(value, key == "tone" ? Origin::Tone : Origin::Pluck);
            if (value.IsText())
                layer->notes = ReadNotes(value);
            else
                layer->tone = ReadValue(value);
        } else if (key == "noise") {
            begin(value, Origin::Noise);
            layer->noise = Choose<Noise>(value, {"white", "pink", "brown"});
        } else if (key == "ring") {
            begin(value, Origin::Ring);
            for (const Json& partial : value.Elements()) layer->ring.push_back(float(partial.AsReal()));
            if (layer->ring.empty()) value.Fail("a body needs a tone to ring with");
        } else if (key == "sound") {
            begin(value, Origin::Sound);
            std::string file = Assets::FindFile(value.AsText(), {".json"});
            if (file.empty()) value.Fail(fmt::format("there is no sound '{}'", value.AsText()));
            layer->sound = Load(file);
        } else if (key == "wave") {
            layer->wave = Choose<Wave>(value, {"sine", "triangle", "square", "saw"});
        } else {
            auto known =
                std::find_if(std::begin(values), std::end(values), [&](auto& v) { return key == v.first; });
            if (known == std::end(values)) value.Fail(fmt::format("a layer has no '{}'", key));
            (*layer).*(known->second) = ReadValue(value);
        }
    }
    if (layer->origin == Origin::None) json.Fail("a layer needs a tone, noise, ring, pluck or sound");
    return layer;
}

SoundRecipe::SoundRecipe(const Json& json) {
    for (auto& [key, value] : json.GetMembers()) {
        if (key == "length")
            _frames = int64_t(value.AsReal() * SampleRate);
        else if (key == "loudness")
            _loudness = float(value.AsReal());
        else if (key == "loop")
            _loop = value.AsBool();
        else if (key == "stereo")
            _stereo = value.AsBool();
        else if (key == "lowPass")
            _lowPass = float(value.AsReal());
        else if (key == "highPass")
            _highPass = float(value.AsReal());
        else if (key == "reverb") {
            ReverbPreset preset;
            TypeOf<ReverbPreset>().ReadJson(value, &preset, {});
            _reverb = int(preset);
        } else if (key == "layers") {
            for (const Json& layer : value.Elements()) _layers.push_back(ReadLayer(layer));
        } else
            value.Fail(fmt::format("a sound has no '{}'", key));
    }
    if (_frames < Step || _frames > int64_t(600) * SampleRate)
        json.Fail("a sound needs a length of up to 600 s");
}

std::shared_ptr<SoundRecipe> SoundRecipe::Load(const std::string& file) {
    // A sound that plays itself would never end.
    static thread_local int depth = 0;
    struct Level {
        Level() { ++depth; }
        ~Level() { --depth; }
    } level;
    if (depth > 8) throw JsonError(file + ": this sound contains itself");

    Json json = Json::Load(file);
    try {
        return std::make_shared<SoundRecipe>(json);
    } catch (const JsonError& error) {
        std::string reason = error.what();
        if (!reason.starts_with("line ")) throw;
        throw JsonError(file + ":" + reason.substr(5));
    }
}

// ---- Rendering ----

// One sounding of a layer, with the numbers that it drew.
class SoundRecipe::Event {
public:
    Event(const Layer& layer, Random& random, float note) : _layer(layer), _random(random) {
        auto draw = [&](const Value& value, float missing) {
            Drawn drawn;
            for (auto& key : value.keys) drawn.keys.push_back({key.time, random.Float(key.low, key.high)});
            if (drawn.keys.empty()) drawn.keys.push_back({0, missing});
            return drawn;
        };
        _tone = draw(layer.tone, note);
        _detune = draw(layer.detune, 0), _fm = draw(layer.fm, 0), _fmRatio = draw(layer.fmRatio, 1);
        _vibrato = draw(layer.vibrato, 0), _vibratoRate = draw(layer.vibratoRate, 5);
        _volume = draw(layer.volume, 0);
        _tremolo = draw(layer.tremolo, 0), _tremoloRate = draw(layer.tremoloRate, 5);
        _flutter = draw(layer.flutter, 0);
        _lowPass = draw(layer.lowPass, 0), _highPass = draw(layer.highPass, 0),
        _bandPass = draw(layer.bandPass, 0);
        _resonance = draw(layer.resonance, 1), _drive = draw(layer.drive, 0);
        pan = draw(layer.pan, 0).At(0);
        pitch = draw(layer.pitch, 1).At(0);
        _attack = Max(draw(layer.attack, 0.001f).At(0), 0.0005f);
        _hold = draw(layer.hold, 0).At(0);
        _decay = draw(layer.decay, 0).At(0);
    }

    float pan, pitch;
    bool IsSteady() const { return _decay <= 0; }
    float Length() const { return _attack + _hold + _decay * 1.25f; } // then it is 75 dB down

    // For loops: a steady tone whose cycles fit into the length.
    void FitInto(float seconds) {
        auto fit = [seconds](Drawn& value) {
            if (value.keys.size() == 1) value.keys[0].y = Max(Round(value.keys[0].y * seconds), 1) / seconds;
        };
        fit(_tone), fit(_vibratoRate), fit(_tremoloRate);
        _copyBeat = 1 / seconds;
    }

    Samples Render(int64_t frames) {
        Samples out(static_cast<size_t>(frames));
        switch (_layer.origin) {
        case Origin::Tone: RenderTone(out); break;
        case Origin::Noise: RenderNoise(out); break;
        case Origin::Ring: RenderRing(out); break;
        case Origin::Pluck: RenderPluck(out); break;
        default: RenderSound(out); break;
        }
        Colour(out);
        return out;
    }

private:
    // A value's numbers over time.
    struct Drawn {
        std::vector<Vector2> keys;
        float At(float time) const {
            size_t next = 0;
            while (next < keys.size() && keys[next].x <= time) ++next;
            if (next == 0 || next == keys.size()) return keys[next ? next - 1 : 0].y;
            Vector2 a = keys[next - 1], b = keys[next];
            float t = (time - a.x) / (b.x - a.x);
            // Positive numbers move by equal factors, as pitch is heard; the others in a straight line.
            return a.y > 0 && b.y > 0 ? a.y * Pow(b.y / a.y, t) : Lerp(a.y, b.y, t);
        }
    };

    // Calls render(first, count, time) for each stretch in which values stand still.
    template <class Function>
    static void InSteps(const Samples& samples, Function render) {
        for (size_t i = 0; i < samples.size(); i += Step)
            render(i, std::min<size_t>(Step, samples.size() - i), float(double(i) / SampleRate));
    }

    void RenderTone(Samples& out) {
        float detune = _detune.At(0);
        int copies = detune > 0 ? 3 : 1;
        for (int copy = 0; copy < copies; ++copy) {
            float factor = Pow(2, detune * float(copy - 1) / 1200);
            double phase = copies > 1 ? _random.Next() : 0, modulator = 0;
            InSteps(out, [&](size_t first, size_t count, float time) {
                float hertz = _tone.At(time);
                if (copies > 1) {
                    hertz *= factor;
                    if (_copyBeat > 0 && copy != 1) hertz = Round(hertz / _copyBeat) * _copyBeat;
                }
                float vibrato = _vibrato.At(time);
                if (vibrato != 0) hertz *= Pow(2, vibrato * Sin(2 * Pi * _vibratoRate.At(0) * time) / 12);
                double step = hertz / SampleRate, modulatorStep = step * _fmRatio.At(0);
                float fm = _fm.At(time);
                for (size_t i = first; i < first + count; ++i) {
                    float bend = fm != 0 ? fm * Sin(float(modulator * 2 * Pi)) : 0;
                    out[i] += Shape(float(phase), float(step), bend) / float(copies);
                    phase += step, modulator += modulatorStep;
                    if (phase >= 1) phase -= 1;
                    if (modulator >= 1) modulator -= double(int64_t(modulator));
                }
            });
        }
    }

    float Shape(float phase, float step, float bend) const {
        // Rounds the corner of a jump at phase 0, so that it has no tones above half the sample rate.
        auto corner = [step](float at) {
            if (at < step) return at / step * (2 - at / step) - 1;
            if (at > 1 - step) return 1 + (at - 1) / step * (2 + (at - 1) / step);
            return 0.0f;
        };
        switch (_layer.wave) {
        case Wave::Triangle: return 1 - 4 * Abs(Repeat(phase + 0.25f, 1) - 0.5f);
        case Wave::Saw: return 0.6f * (2 * phase - 1 - corner(phase));
        case Wave::Square:
            return 0.6f * ((phase < 0.5f ? 1.0f : -1.0f) + corner(phase) - corner(Repeat(phase + 0.5f, 1)));
        default: return Sin(phase * 2 * Pi + bend);
        }
    }

    void RenderNoise(Samples& out) {
        float slow[3] = {};
        for (float& sample : out) {
            float white = float(_random.Next() * 2 - 1);
            switch (_layer.noise) {
            case Noise::White: sample = 0.7f * white; break;
            case Noise::Pink: // three slow parts beside the white one fall by about 3 dB per octave
                slow[0] = 0.99765f * slow[0] + white * 0.0990460f;
                slow[1] = 0.96300f * slow[1] + white * 0.2965164f;
                slow[2] = 0.57000f * slow[2] + white * 1.0526913f;
                sample = 0.2f * (slow[0] + slow[1] + slow[2] + white * 0.1848f);
                break;
            case Noise::Brown:
                slow[0] = 0.995f * slow[0] + white * 0.1f;
                sample = 0.9f * slow[0];
                break;
            }
        }
    }

    void RenderRing(Samples& out) {
        float lowest = *std::min_element(_layer.ring.begin(), _layer.ring.end());
        for (float partial : _layer.ring) {
            // No two strikes hit the same spot.
            float hertz = partial * _random.Float(0.99f, 1.01f);
            float gain = _random.Float(0.4f, 1) * Sqrt(lowest / partial) / Sqrt(float(_layer.ring.size()));
            if (hertz > SampleRate * 0.45f) continue;
            float decay = Max(_decay, 0.001f) * Sqrt(lowest / partial);
            // Each sample follows from the last two.
            double shrink = Pow(10, -3 / (decay * SampleRate));
            double turn = 2 * double(Cos(2 * Pi * hertz / SampleRate)) * shrink;
            double before = 0, now = gain * Sin(2 * Pi * hertz / SampleRate);
            for (float& sample : out) {
                sample += float(now);
                double next = turn * now - shrink * shrink * before;
                before = now, now = next;
            }
        }
    }

    void RenderPluck(Samples& out) {
        // Noise runs round a line as long as the string and loses its high tones on the way.
        float hertz = Max(_tone.At(0), 20), length = SampleRate / hertz - 0.5f;
        Samples line(static_cast<size_t>(length) + 1);
        float smooth = 0;
        for (float& sample : line) sample = smooth += 0.5f * (float(_random.Next() * 2 - 1) - smooth);
        float mean = std::accumulate(line.begin(), line.end(), 0.0f) / float(line.size());
        for (float& sample : line) sample -= mean;
        float part = length - float(size_t(length)), last = 0;
        float keep = Pow(10, -3 / (hertz * Max(_decay, 0.05f)));
        for (size_t i = 0, at = 0; i < out.size(); ++i) {
            size_t next = (at + 1) % line.size();
            float sample = line[at] * part + line[next] * (1 - part);
            out[i] = 4 * sample;
            line[at] = keep * 0.5f * (sample + last);
            last = sample;
            at = next;
        }
    }

    void RenderSound(Samples& out) {
        Samples source = _layer.sound->Mix(_random.Bits())[0];
        for (size_t i = 0; i < out.size(); ++i) {
            double at = double(i) * pitch;
            size_t index = size_t(at);
            if (index + 1 >= source.size()) break;
            out[i] = Lerp(source[index], source[index + 1], float(at - double(index)));
        }
    }

    void Colour(Samples& out) {
        // A ringing body and a string fade by themselves.
        bool fades = _layer.origin != Origin::Ring && _layer.origin != Origin::Pluck;
        auto level = [&](float time) {
            float gain = time < _attack ? time / _attack : 1;
            if (fades && _decay > 0) gain *= Pow(10, -3 * Max(time - _attack - _hold, 0) / _decay);
            float tremolo = _tremolo.At(time), flutter = _flutter.At(time);
            if (tremolo > 0) gain *= 1 - tremolo * (0.5f + 0.5f * Cos(2 * Pi * _tremoloRate.At(0) * time));
            if (flutter > 0) gain *= 1 - flutter * _wander;
            return gain * Pow(10, _volume.At(time) / 20);
        };
        PassFilter lowPass, highPass, bandPass;
        float from = level(0);
        InSteps(out, [&](size_t first, size_t count, float time) {
            float* samples = out.data() + first;
            float resonance = _resonance.At(time);
            auto filter = [&](PassFilter& pass, PassFilter::Kind kind, const Drawn& cutoff) {
                if (cutoff.At(time) <= 0) return;
                pass.Set(kind, cutoff.At(time), resonance);
                pass.Process(samples, int(count));
            };
            float drive = _drive.At(time);
            if (drive > 0) Distort(drive, samples, int(count));
            filter(bandPass, PassFilter::BandPass, _bandPass);
            filter(lowPass, PassFilter::LowPass, _lowPass);
            filter(highPass, PassFilter::HighPass, _highPass);

            _wander = Lerp(_wander, _random.Float(0, 1), 0.05f);
            float to = level(time + float(count) / SampleRate), step = (to - from) / float(count);
            for (size_t i = 0; i < count; ++i) samples[i] *= from + step * float(i);
            from = to;
        });
    }

    const Layer& _layer;
    Random& _random;
    Drawn _tone, _detune, _fm, _fmRatio, _vibrato, _vibratoRate, _volume, _tremolo, _tremoloRate, _flutter;
    Drawn _lowPass, _highPass, _bandPass, _resonance, _drive;
    float _attack, _hold, _decay;
    float _copyBeat = 0;
    float _wander = 0.5f;
};

void SoundRecipe::AddLayer(const Layer& layer, Random& random, std::vector<Samples>& mix) const {
    auto draw = [&](const Value& value, float missing) {
        return value.IsSet() ? random.Float(value.keys[0].low, value.keys[0].high) : missing;
    };
    int times =
        Clamp(RoundToInt(draw(layer.times, layer.notes.empty() ? 1 : float(layer.notes.size()))), 0, 100000);
    float start = draw(layer.at, 0), fade = draw(layer.fade, 0);
    static const std::vector<float> noNote{0};

    for (int i = 0; i < times; ++i, start += Max(draw(layer.every, 0.1f), 0)) {
        int64_t first = int64_t(start * SampleRate);
        if (first >= _frames) break;
        const auto& chord = layer.notes.empty() ? noNote : layer.notes[size_t(i) % layer.notes.size()];
        for (float note : chord) {
            Event event(layer, random, note);
            bool isSteady = event.IsSteady();
            if (_loop && isSteady) event.FitInto(float(_frames) / SampleRate);
            int64_t frames = isSteady ? _frames - first : int64_t(event.Length() * SampleRate);
            if (_loop && isSteady) frames += int64_t(SeamSeconds * SampleRate);
            if (!_loop) frames = std::min(frames, _frames - first);

            float gain = Pow(10, fade * float(i) / 20);
            bool isNoise = layer.origin == Origin::Noise, isWide = isNoise && !layer.pan.IsSet();
            Samples samples = event.Render(frames);
            for (size_t c = 0; c < mix.size(); ++c) {
                if (c == 1 && isWide) samples = event.Render(frames);
                float side = mix.size() == 1 ? 1 : Sqrt(1 + event.pan * (c ? 1 : -1));
                Add(samples, first, gain * side, isSteady, isNoise, mix[c]);
            }
        }
    }
}

void SoundRecipe::Add(const Samples& event, int64_t start, float gain, bool isSteady, bool isNoise,
                      Samples& mix) const {
    size_t length = mix.size(), seam = std::min(size_t(SeamSeconds * SampleRate), length / 2);
    for (size_t i = 0; i < event.size(); ++i) {
        size_t at = size_t(start) + i;
        float share = 1;
        if (_loop && isSteady) {
            // What lasts runs on behind the end for a moment and is blended into the beginning there.
            if (at >= length + seam) break;
            float t = at < seam     ? float(at) / float(seam)
                      : at < length ? 1
                                    : 1 - float(at - length) / float(seam);
            share = isNoise ? Sin(t * Pi / 2) : t;
        }
        mix[_loop ? at % length : at] +=
            event[i] * gain * share; // what dies away rings on into the next round
    }
}

std::vector<SoundRecipe::Samples> SoundRecipe::Mix(uint32_t variation) const {
    std::vector<Samples> mix(size_t(Channels()), Samples(size_t(_frames), 0.0f));
    for (size_t i = 0; i < _layers.size(); ++i) {
        Random random(variation * 1000003u + uint32_t(i) * 7919u + 1);
        AddLayer(*_layers[i], random, mix);
    }

    // Filters and rooms keep ringing; a loop runs through them twice, and the second round is kept.
    PassFilter lowPass, highPass;
    RoomReverb room;
    lowPass.Set(PassFilter::LowPass, _lowPass, 1);
    highPass.Set(PassFilter::HighPass, _highPass, 1);
    ReverbSettings reverb = SettingsOf(ReverbPreset(_reverb));
    std::vector<Samples> dry = mix;
    for (int round = 0; round < (_loop ? 2 : 1); ++round) {
        mix = dry;
        for (size_t first = 0; first < mix[0].size(); first += BlockFrames) {
            int count = int(std::min<size_t>(BlockFrames, mix[0].size() - first));
            for (size_t c = 0; c < mix.size(); ++c) {
                if (_lowPass < 20000) lowPass.Process(mix[c].data() + first, count, int(c));
                if (_highPass > 10) highPass.Process(mix[c].data() + first, count, int(c));
            }
            if (_reverb == 0) continue;
            float both[BlockFrames];
            for (int i = 0; i < count; ++i)
                both[i] = 0.5f * (mix[0][first + size_t(i)] + mix.back()[first + size_t(i)]);
            room.Process(reverb, both, mix[0].data() + first,
                         mix.size() > 1 ? mix[1].data() + first : nullptr, count);
        }
    }
    Level(mix);
    return mix;
}

// Brings the loudest 50 ms to the wanted level. Low rumble is hardly heard and counts little.
void SoundRecipe::Level(std::vector<Samples>& mix) const {
    float loudest = 0, peak = 0;
    for (Samples& samples : mix) {
        for (float sample : samples) peak = Max(peak, Abs(sample));
        Samples heard = samples;
        PassFilter ear;
        ear.Set(PassFilter::HighPass, 100, 1);
        ear.Process(heard.data(), int(heard.size()));
        constexpr size_t window = SampleRate / 20;
        for (size_t first = 0; first < heard.size(); first += window / 2) {
            double power = 0;
            for (size_t i = first; i < std::min(first + window, heard.size()); ++i)
                power += heard[i] * heard[i];
            loudest = Max(loudest, float(power / window));
        }
    }
    if (peak <= 0 || loudest <= 0) return;
    float gain = Min(Pow(10, _loudness / 20) / Sqrt(loudest), 0.9f / peak);
    constexpr size_t ending = SampleRate / 200;
    for (Samples& samples : mix)
        for (size_t i = 0; i < samples.size(); ++i) {
            size_t left = samples.size() - i;
            samples[i] *= !_loop && left < ending ? gain * float(left) / ending : gain;
        }
}

void SoundRecipe::Render(uint32_t variation, ClipData& data) const {
    std::vector<Samples> mix = Mix(variation);
    data.samples.resize(mix.size() * mix[0].size());
    for (size_t c = 0; c < mix.size(); ++c)
        for (size_t i = 0; i < mix[c].size(); ++i)
            data.samples[i * mix.size() + c] = int16_t(RoundToInt(mix[c][i] * 32767));
    data.ready.store(data.frames, std::memory_order_release);
}
