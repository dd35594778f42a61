#include "game/hud/SplitFlapCharacter.h"

#include "engine/data/Unicode.h"
#include "engine/math/Random.h"

void SplitFlapCharacter::SetCharacterSet(std::u32string_view drum) {
    if (drum.empty()) return;
    _falling.clear();
    _last = _bottom = _top;
    _drum = drum;
    _current = _target = 0;
    _isNewDrum = true;
}

void SplitFlapCharacter::SetCharacter(char32_t letter, bool reverse) {
    size_t found = _drum.find(UpperCase(letter));
    if (found == _drum.npos) return;
    _target = int(found);
    _way = reverse ? -1 : 1;
    int count = int(_drum.size());
    if (_isNewDrum && _target == _current) _current = (_target + count - _way) % count; // at least one falls
    _isNewDrum = false;
}

int SplitFlapCharacter::Remaining() const {
    int count = int(_drum.size());
    return count == 0 ? 0 : ((_target - _current) * _way + count) % count + int(_falling.size());
}

void SplitFlapCharacter::LetFall() {
    int count = int(_drum.size());
    _current = (_current + _way + count) % count;
    char32_t next = _drum[size_t(_current)];
    _falling.push_back({_last, next});
    _last = next;
}

bool SplitFlapCharacter::Update(float step, float flipDuration, Random& random) {
    constexpr float Overlap = 0.5f, Jitter = 0.05f; // of a fall, until the next one begins
    bool clacks = false;
    for (Flap& flap : _falling) {
        float before = flap.Turned();
        flap.age = Min(flap.age + step / flipDuration, 1);
        clacks |= before < 0.5f && flap.Turned() >= 0.5f;
        if (flap.Turned() >= 0.05f) _top = flap.to;
        if (flap.Turned() >= 0.95f) _bottom = flap.to;
    }
    std::erase_if(_falling, [](const Flap& flap) { return flap.age >= 1; });

    for (_nextIn -= step; _nextIn <= 0 && _current != _target;) {
        LetFall();
        _nextIn += flipDuration * (Overlap + random.Float(-Jitter, Jitter));
    }
    if (_current == _target) _nextIn = Max(_nextIn, 0);
    return clacks;
}
