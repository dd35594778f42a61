#include "game/hud/SplitFlapDisplay.h"

#include "engine/data/Unicode.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"

#include <algorithm>

COMPONENT_CLASS(SplitFlapDisplay) {
    FIELDS(flipDuration, cellWidth, flipSound);
    type.Requires<UiText>();
}

static constexpr std::u32string_view Drum = U"0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ?!:";

void SplitFlapDisplay::ShowWord(const std::string& word) {
    constexpr int OtherLetters = 5; // that no drum has
    std::u32string last = std::exchange(_word, ToUtf32(word));
    _flaps.resize(_word.size());
    for (size_t i = 0; i < _word.size(); ++i) {
        size_t from = Drum.find(i < last.size() ? UpperCase(last[i]) : U'0'),
               to = Drum.find(UpperCase(_word[i]));
        bool isSame = i < last.size() && last[i] == _word[i];
        if (isSame || _word[i] == U' ')
            _flaps[i] = 0;
        else if (to == Drum.npos)
            _flaps[i] = OtherLetters;
        else
            _flaps[i] = int((to + Drum.size() - (from == Drum.npos ? 0 : from)) % Drum.size());
    }
    Draw();
}

void SplitFlapDisplay::Update() {
    if (std::ranges::count(_flaps, 0) == ptrdiff_t(_flaps.size())) return;
    _fallen += Time::Delta();
    if (_fallen < flipDuration) return;
    _fallen = 0;
    for (int& flaps : _flaps) flaps = std::max(flaps - 1, 0);
    SoundFX::PlayAt(flipSound, transform.Position());
    Draw();
}

void SplitFlapDisplay::Draw() const {
    std::u32string shown = _word;
    for (size_t i = 0; i < shown.size(); ++i) {
        size_t end = Drum.find(UpperCase(shown[i]));
        if (_flaps[i] > 0)
            shown[i] = Drum[((end == Drum.npos ? i : end) + Drum.size() - size_t(_flaps[i])) % Drum.size()];
    }
    gameObject.Get<UiText>()->text = fmt::format("<mspace={}>{}", cellWidth, ToUtf8(shown));
}
