// Shows some digits of a keypad's code, each in its position, somewhere else in the facility.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "engine/objects/Routine.h"

#include <string>

class Keypad;
class UiText;

class KeypadClueMark : public Component {
    COMPONENT(KeypadClueMark, Component);

protected:
    void Awake() override;
    void Start() override { StartRoutine(WriteWhenKnown()); }

private:
    Routine WriteWhenKnown();
    std::string Clue() const;

    // Set in the scene.
    Ref<Keypad> keypad;
    int clueIndex = 0;
    Ref<UiText> text;
    std::string blank = "_";     // for digits that are on other marks
    std::string separator = " "; // around the digits that are on this one
};
