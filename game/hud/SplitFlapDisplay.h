// A row of a departure board. Words can have letters and the signs that such machines know; other characters are left
// out.
#pragma once

#include "engine/text/TextLayout.h"
#include "engine/ui/canvas/Graphic.h"
#include "game/audio/SoundFX.h"
#include "game/hud/SplitFlapCharacter.h"

#include <map>

class SplitFlapDisplay : public Graphic {
    COMPONENT(SplitFlapDisplay, Graphic);

public:
    int places = 4;
    int colonAfter = 0; // after this many places comes a fixed colon; 0: none
    Color cardColor{0.022f, 0.024f, 0.026f};
    float flipDuration = 0.06f; // seconds
    Sound flipSound, rollLoop;  // of one card, and of many

    void ShowWord(std::string_view word); // places after its end keep their letters
    void ShowBlank();
    void SetTimeHHMM(int hours, int minutes);
    void SetTimeMMSS(int seconds); // turns backwards
    std::string Shown() const;     // once all cards have fallen

    void Fill(UiMesh& mesh) override;

protected:
    void Awake() override;
    void Update() override;
    void OnDisable() override;

private:
    void UseDrum(std::u32string_view drum);
    void SetDigits(std::initializer_list<int> digits, bool reverse);
    void Sounds(bool clacks);

    // Half a card with half a letter on it, turned up or down about the middle of its place.
    void AddHalf(UiMesh& mesh, Vector2 middle, char32_t letter, bool upper, float turned);
    const TextCharacter& Glyph(char32_t letter);
    Vector2 CardSize() const;

    std::vector<SplitFlapCharacter> _characters;
    std::u32string_view _drum;
    SoundHandle _rolling;
    std::map<char32_t, TextCharacter> _glyphs; // in the middle of a card
};
