#include "game/hud/SplitFlapDisplay.h"

#include "engine/data/Unicode.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/GlyphTextures.h"

#include <algorithm>

COMPONENT_CLASS(SplitFlapDisplay) {
    FIELDS(places, colonAfter, cardColor, flipDuration, flipSound, rollLoop);
}

namespace {
constexpr std::u32string_view Numbers = U"0123456789", Words = U"0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ?!: ";
constexpr float Gap = 0.146f; // between places, as a share of one
}

void SplitFlapDisplay::Awake() { _characters.resize(size_t(places)); }

void SplitFlapDisplay::UseDrum(std::u32string_view drum) {
    if (std::exchange(_drum, drum) == drum) return;
    for (SplitFlapCharacter& character : _characters) character.SetCharacterSet(drum);
}

void SplitFlapDisplay::ShowWord(std::string_view word) {
    UseDrum(Words);
    std::u32string letters = ToUtf32(word);
    for (size_t i = 0; i < std::min(letters.size(), _characters.size()); ++i)
        _characters[i].SetCharacter(letters[i]);
}

void SplitFlapDisplay::ShowBlank() { ShowWord(std::string(_characters.size(), ' ')); }

void SplitFlapDisplay::SetTimeHHMM(int hours, int minutes) {
    SetDigits({hours / 10, hours % 10, minutes / 10, minutes % 10}, false);
}

void SplitFlapDisplay::SetTimeMMSS(int seconds) {
    SetDigits({seconds / 600, seconds / 60 % 10, seconds % 60 / 10, seconds % 10}, true);
}

void SplitFlapDisplay::SetDigits(std::initializer_list<int> digits, bool reverse) {
    if (_characters.size() < digits.size()) return;
    UseDrum(Numbers);
    for (size_t i = 0; i < digits.size(); ++i)
        _characters[i].SetCharacter(char32_t('0' + digits.begin()[i]), reverse);
}

std::string SplitFlapDisplay::Shown() const {
    std::u32string shown;
    for (const SplitFlapCharacter& character : _characters) shown += character.Bottom();
    return ToUtf8(shown);
}

// Turning

void SplitFlapDisplay::Update() {
    bool clacks = false, moves = false;
    for (SplitFlapCharacter& character : _characters) {
        moves |= character.Remaining() > 0;
        clacks |= character.Update(Time::Delta(), flipDuration, Dice());
    }
    if (!moves) return;
    MarkDirty();
    Sounds(clacks);
}

void SplitFlapDisplay::Sounds(bool clacks) {
    constexpr int Many = 6; // from this many cards on, they are heard as one
    int most = 0;
    for (const SplitFlapCharacter& character : _characters) most = std::max(most, character.Remaining());
    if (most >= Many && rollLoop && !_rolling.IsValid())
        _rolling = SoundFX::PlayLoopAttached(rollLoop, transform);
    else if (most == 0)
        OnDisable();
    if (clacks && !_rolling.IsPlaying()) SoundFX::PlayAttached(flipSound, transform);
}

void SplitFlapDisplay::OnDisable() {
    _rolling.Stop(0.08f);
    _rolling = {};
}

// Looks

Vector2 SplitFlapDisplay::CardSize() const {
    int count = places + (colonAfter > 0);
    return {rect.Size().x / (float(count) + Gap * float(count - 1)), rect.Size().y};
}

const TextCharacter& SplitFlapDisplay::Glyph(char32_t letter) {
    auto [found, isNew] = _glyphs.try_emplace(letter);
    if (!isNew) return found->second;
    Vector2 card = CardSize();
    TextStyle style;
    style.font = Assets::Load<Font>("Fonts/Title");
    style.size = card.y * 0.92f;
    style.align = TextAlign::Center;
    style.verticalAlign = TextVerticalAlign::Middle;
    TextLayout layout;
    layout.Build(ToUtf8(std::u32string(1, letter)), style, card);
    if (layout.characters.empty()) return found->second;
    found->second = layout.characters[0];
    for (Vector2& corner : found->second.corners) corner -= card * 0.5f;
    return found->second;
}

void SplitFlapDisplay::AddHalf(UiMesh& mesh, Vector2 middle, char32_t letter, bool upper, float turned) {
    Vector2 card = CardSize();
    float height = Abs(Cos(turned * Pi)), half = card.y / 2 * height;
    float light = 0.45f + 0.55f * height;
    Color lit(light, light, light), side = upper ? Color(1.25f, 1.25f, 1.25f) : Color();
    const TextCharacter& glyph = Glyph(letter);
    if (glyph.hasQuad) mesh.Use(GlyphTextures::Page(glyph.page));
    mesh.AddBox({middle.x - card.x / 2, upper ? middle.y : middle.y - half, card.x, half},
                {.color = cardColor * side * lit});

    float bottom = glyph.corners[0].y, top = glyph.corners[1].y;
    float from = upper ? Max(bottom, 0) : bottom, to = upper ? top : Min(top, 0);
    if (!glyph.hasQuad || from >= to) return;
    Vector2 corners[4], uv[4];
    for (int i = 0; i < 4; ++i) {
        bool isTop = i == 1 || i == 2, isRight = i >= 2;
        float y = isTop ? to : from, share = (y - bottom) / (top - bottom);
        corners[i] = middle + Vector2(glyph.corners[i].x, y * height);
        uv[i] = Lerp(glyph.uv[isRight ? 3 : 0], glyph.uv[isRight ? 2 : 1], share);
    }
    mesh.AddQuad(corners, uv, color * lit, UiVertex::Letter);
}

void SplitFlapDisplay::Fill(UiMesh& mesh) {
    Rect area = rect.GetRect();
    Vector2 card = CardSize();
    Vector2 middle(area.x + card.x / 2, area.y + area.height / 2);
    mesh.Use(nullptr);
    for (size_t i = 0; i < _characters.size(); ++i) {
        const SplitFlapCharacter& character = _characters[i];
        AddHalf(mesh, middle, character.Top(), true, 0);
        AddHalf(mesh, middle, character.Bottom(), false, 0);
        for (const auto& flap : character.Falling()) {
            bool isUp = flap.Turned() < 0.5f;
            AddHalf(mesh, middle, isUp ? flap.from : flap.to, isUp, flap.Turned());
        }
        mesh.AddBox({middle.x - card.x / 2, middle.y - card.y / 100, card.x, card.y / 50},
                    {.color = {0, 0, 0, 1}});
        middle.x += card.x * (1 + Gap);
        if (int(i) + 1 != colonAfter) continue;
        float dot = card.y * 0.11f;
        for (float y : {-0.2f, 0.2f})
            mesh.AddBox({middle.x - dot / 2, middle.y + y * card.y - dot / 2, dot, dot},
                        {.color = color, .radius = dot / 2});
        middle.x += card.x * (1 + Gap);
    }
}
