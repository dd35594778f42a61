// Translates what the creature in the egg says, word by word, on a small screen. It only listens while somebody is
// holding it.
#pragma once

#include "engine/ui/canvas/UiText.h"
#include "game/events/heat/CreatureVoice.h"
#include "game/player/items/PressedItem.h"

class SoundAnalyzer : public PressedItem {
    COMPONENT(SoundAnalyzer, PressedItem);

public:
    void GetActionPrompts(std::vector<std::string>& prompts) const override;
    void OnPickUp() override;

protected:
    void Awake() override;
    void OnServerStart() override;
    void OnTurned(bool) override {} // held up, it only looks busier

private:
    struct Lines { // all of them come up once before any is repeated
        std::vector<int> bag;
        int last = -1;
        int Draw(size_t count);
    };
    void OnCreatureCalled(CreatureCall call, Vector3 from);
    void RpcShowLine(bool reaction, uint8_t index);
    Routine Type(std::string line);

    // Set by the template
    float hearingRange = 60; // metres
    std::vector<std::string> ambientLineKeys, reactionLineKeys;
    Ref<UiText> screenText;
    float secondsPerWord = 0.4f, lineHoldSeconds = 4;
    std::string takenAnnouncement = "AnalyzerTaken";

    Lines _ambient, _reaction;
    RoutineHandle _showing;
};
