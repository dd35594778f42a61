// The loading screen's picture, over everything else.
#pragma once

#include "engine/ui/canvas/UiImage.h"
#include "game/words/LocalizedText.h"

class AnimatedText;
class CanvasGroup;
class WorldAudioDucker;

class LoadingOverlay : public Component {
    COMPONENT(LoadingOverlay, Component);

public:
    Ref<CanvasGroup> group;
    Ref<LocalizedText> status;
    Ref<AnimatedText> message;
    Ref<GameObject> spinner, bar; // hidden when something has failed
    Ref<UiImage> barFill;
    float fadeTime = 0.3f, barSpeed = 1.2f; // seconds; bars a second
    float errorDuration = 3.5f; // seconds that an error stays, or longer if it takes longer to read

protected:
    void Update() override;
    void LateUpdate() override;

private:
    void Silence(bool silent);
    void TakeInput(bool take) const;

    std::string _message; // its key
    float _failedFor = 0;
    Ref<WorldAudioDucker> _silenced;
};
