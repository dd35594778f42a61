// The announcer's subtitles: a box at the bottom of the screen that types each line while it is spoken, and
// grows with it.
//
//     ObjectiveBanner.cpp          showing and hiding
//     ObjectiveBanner_Timing.cpp   in step with the voice, even in other languages
#pragma once

#include "engine/objects/Routine.h"
#include "game/audio/SoundFX.h"
#include "game/broadcast/PAScript.h"

class CanvasGroup;
class LayoutElement;
class RectTransform;
class UiText;

class ObjectiveBanner : public Component {
    COMPONENT(ObjectiveBanner, Component);

public:
    using Segments = std::vector<PAScript::Segment>;

    // What is said: the key of a text, and what fills its {0}, which can be another text's key.
    struct Line {
        std::string key, argument;
        bool argumentIsKey = false;

        std::string Text() const;       // in the player's language
        std::string SpokenText() const; // in the recordings' language
    };

    Ref<UiText> label;
    Ref<CanvasGroup> canvasGroup;
    Ref<LayoutElement> labelLayout;
    Ref<RectTransform> box;
    // Players at a computer need its buttons, so the box there is low and at the view's edge.
    float heightAtStation = 6, widthAtStation = 720, textSizeAtStation = 20;
    float fadeOutSeconds = 0.25f, fadeInSeconds = 0.1f;
    float rowTypeFraction = 0.8f; // the share of a stretch's spoken time in which it is typed
    Sound showSound;              // when nobody speaks

    // Without segments that fit, the line is typed within `typeSeconds`. It stays for `holdSeconds` after it was
    // spoken.
    void ShowSpeech(Line line, float typeSeconds, float voiceSeconds, float holdSeconds, bool voiced,
                    const Segments& segments);
    void EndSpeech();   // fades out
    void AbortSpeech(); // disappears at once
    bool IsShowing() const { return _routine.IsRunning(); }
    bool isBehindMenu = false; // the last words then wait until the menu closes, and can still be read

    // Where each sentence ends: at the first letter of the next one, or the text's end.
    static std::vector<int> SentenceEnds(const std::u16string& text);
    // The recording's segments for the same words in another language.
    static Segments RetargetToShownText(const Segments& segments, const std::string& shown,
                                        const std::string& spoken);

protected:
    void Awake() override;
    void Update() override;

private:
    Routine ShowLine(Line line, float typeSeconds, float voiceSeconds, float holdSeconds, bool voiced,
                     Segments segments);
    Routine TypeSegments(std::string text, float typeSeconds, Segments segments);
    Routine TypeInPaced(int from, int total, float seconds);
    Routine FadeIn();
    Routine FadeOut();
    void SetBody(std::string text);
    void Reveal(int characters);

    RoutineHandle _routine, _fadeIn;
    bool _isAtStation = false; // as the box is laid out now
    float _usualHeight = 0, _usualWidth = 0, _usualTextSize = 0;
};
