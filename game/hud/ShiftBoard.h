// The board over the lobby's door: the phase of the day and its time, and the crew's work order.
#pragma once

#include "game/hud/AnimatedText.h"
#include "game/hud/SplitFlapDisplay.h"

class ShiftBoard : public Component {
    COMPONENT(ShiftBoard, Component);

public:
    Ref<SplitFlapDisplay> phase, time;
    Ref<AnimatedText> order;
    int workRevealMinute = 8 * 60 + 5; // until then the crew is still waking up

protected:
    void Update() override;

private:
    std::string_view PhaseWord(int minute) const;
    static std::string Order();

    int _shownMinute = -1;
    std::string_view _shownWord;
    std::string _shownOrder;
};
