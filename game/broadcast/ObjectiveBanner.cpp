#include "game/broadcast/ObjectiveBanner.h"

#include "engine/base/Log.h"
#include "engine/data/Unicode.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/player/Player.h"
#include "game/words/LocalizationManager.h"

#include <utility>

COMPONENT_CLASS(ObjectiveBanner) {
    FIELDS(label, canvasGroup, labelLayout, box, heightAtStation, widthAtStation, textSizeAtStation,
           fadeOutSeconds, fadeInSeconds, rowTypeFraction, showSound);
}

void ObjectiveBanner::Awake() {
    if (!label) LogError("ObjectiveBanner '{}': 'label' is not assigned.", gameObject.name);
    if (!canvasGroup) LogError("ObjectiveBanner '{}': 'canvasGroup' is not assigned.", gameObject.name);
    if (!labelLayout) LogError("ObjectiveBanner '{}': 'labelLayout' is not assigned", gameObject.name);
    if (box) _usualHeight = box->AnchoredPosition().y, _usualWidth = box->size->x;
    if (label) _usualTextSize = label->size;
    AbortSpeech();
}

void ObjectiveBanner::Update() {
    if (!box || !label || !IsShowing()) return;
    bool wasAtStation = std::exchange(_isAtStation, Player::IsAtScreen());
    if (_isAtStation == wasAtStation) return;
    label->size = _isAtStation ? textSizeAtStation : _usualTextSize;
    box->size = {_isAtStation ? widthAtStation : _usualWidth, box->size->y};
    box->SetAnchoredPosition({box->AnchoredPosition().x, _isAtStation ? heightAtStation : _usualHeight});
    Reveal(label->visibleCharacters);
}

std::string ObjectiveBanner::Line::Text() const {
    if (argument.empty()) return LocalizationManager::Get(key);
    return LocalizationManager::Get(key, {argumentIsKey ? LocalizationManager::Get(argument) : argument});
}

void ObjectiveBanner::ShowSpeech(Line line, float typeSeconds, float voiceSeconds, float holdSeconds,
                                 bool voiced, const Segments& segments) {
    if (!label) return;
    _routine.Stop();
    _routine =
        StartRoutine(ShowLine(std::move(line), typeSeconds, voiceSeconds, holdSeconds, voiced, segments));
}

void ObjectiveBanner::EndSpeech() {
    if (!label) return;
    _routine.Stop();
    _routine = StartRoutine(FadeOut());
}

void ObjectiveBanner::AbortSpeech() {
    _routine.Stop();
    _fadeIn.Stop();
    if (canvasGroup) canvasGroup->alpha = 0;
    SetBody("");
}

Routine ObjectiveBanner::ShowLine(Line line, float typeSeconds, float voiceSeconds, float holdSeconds,
                                  bool voiced, Segments segments) {
    std::string text = line.Text();
    SetBody(text);
    _fadeIn.Stop();
    _fadeIn = StartRoutine(FadeIn());
    if (!voiced) SoundFX::Play(showSound);

    const LocalizationManager* words = LocalizationManager::Instance();
    if (words && words->CurrentLanguage() != "ENGLISH")
        segments = RetargetToShownText(segments, text, line.SpokenText());
    double start = Time::Now();
    co_await TypeSegments(std::move(text), typeSeconds, std::move(segments));
    double left = start + double(voiceSeconds) - Time::Now();
    if (left > 0) co_await Seconds{left};
    if (isBehindMenu) {
        co_await Until{[this] { return !isBehindMenu; }};
        holdSeconds = Max(holdSeconds, voiceSeconds);
    }
    if (holdSeconds > 0) co_await Seconds{holdSeconds};
    co_await FadeOut();
}

void ObjectiveBanner::SetBody(std::string text) {
    if (label) label->text = std::move(text);
    Reveal(0);
}

// The box is as high as the visible lines.
void ObjectiveBanner::Reveal(int characters) {
    if (!label) return;
    label->visibleCharacters = characters;
    if (!labelLayout) return;
    const TextLayout& layout = label->Letters();
    const TextLine* last = nullptr;
    for (const TextCharacter& character : layout.characters)
        if (character.visibleFrom <= characters) last = &layout.lines[size_t(character.line)];
    bool isEmpty = characters <= 0 || !last;
    const TextLine* first = isEmpty ? nullptr : &layout.lines[0];
    labelLayout->preferredHeight =
        isEmpty ? 0 : Max(0, first->baseline + first->ascent - (last->baseline - last->descent));
}

Routine ObjectiveBanner::FadeIn() {
    if (!canvasGroup) co_return;
    float from = canvasGroup->alpha;
    for (float time = 0; canvasGroup->alpha < 1; time += Time::Delta()) {
        canvasGroup->alpha = time < fadeInSeconds ? Lerp(from, 1, time / fadeInSeconds) : 1;
        co_await NextFrame{};
    }
}

Routine ObjectiveBanner::FadeOut() {
    _fadeIn.Stop();
    float from = canvasGroup ? canvasGroup->alpha : 0;
    for (float time = 0; from > 0 && time < fadeOutSeconds; time += Time::Delta()) {
        canvasGroup->alpha = Lerp(from, 0, time / fadeOutSeconds);
        co_await NextFrame{};
    }
    if (canvasGroup) canvasGroup->alpha = 0;
    SetBody("");
}
