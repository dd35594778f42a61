// A line of a departure board: each letter turns through those between the old one and the new.
#pragma once

#include "engine/ui/canvas/UiText.h"
#include "game/audio/SoundFX.h"

class SplitFlapDisplay : public Component {
    COMPONENT(SplitFlapDisplay, Component);

public:
    float flipDuration = 0.06f; // seconds
    float cellWidth = 0.149f;   // of a letter
    Sound flipSound;

    void ShowWord(const std::string& word);

protected:
    void Update() override;

private:
    void Draw() const;

    std::u32string _word;
    std::vector<int> _flaps; // that must still fall, for each letter
    float _fallen = 0;       // seconds since the last ones did
};
