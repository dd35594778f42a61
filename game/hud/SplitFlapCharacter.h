// One place of a departure board: cards with letters that fall over each other, from the letter on show through its
// whole drum to the one asked for.
#pragma once

#include <string_view>
#include <vector>

class Random;

class SplitFlapCharacter {
public:
    // The next change begins with the letter on show, even if the new drum lacks it.
    void SetCharacterSet(std::u32string_view drum);
    void SetCharacter(char32_t letter, bool reverse = false); // ignores letters that the drum lacks

    // True if a card has clacked.
    bool Update(float step, float flipDuration, Random& random);
    int Remaining() const; // cards that still have to fall, or are falling

    struct Flap {
        char32_t from, to;
        float age = 0;                             // in flip durations
        float Turned() const { return age * age; } // half turns: it falls faster and faster
    };
    const std::vector<Flap>& Falling() const { return _falling; }
    // The halves behind the falling cards.
    char32_t Top() const { return _top; }
    char32_t Bottom() const { return _bottom; }

private:
    void LetFall();

    std::u32string_view _drum;
    int _current = 0, _target = 0, _way = 1;
    bool _isNewDrum = false;
    float _nextIn = 0; // seconds until the next card begins to fall
    std::vector<Flap> _falling;
    char32_t _last = U' '; // that began to fall
    char32_t _top = U' ', _bottom = U' ';
};
