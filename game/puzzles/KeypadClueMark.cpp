#include "game/puzzles/KeypadClueMark.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiText.h"
#include "game/puzzles/Keypad.h"
#include "game/session/WorldSeed.h"

COMPONENT_CLASS(KeypadClueMark) { FIELDS(keypad, clueIndex, text, blank, separator); }

void KeypadClueMark::Awake() {
    const std::string& name = gameObject.name;
    if (!keypad) LogError("[KeypadClueMark] '{}' has no Keypad.", name);
    if (!text) LogError("[KeypadClueMark] '{}' has no Text.", name);
    if (keypad && clueIndex >= keypad->ClueCount())
        LogError("[KeypadClueMark] '{}' is clue {}, '{}' has {} clues", name, clueIndex,
                 keypad->gameObject.name, keypad->ClueCount());
}

Routine KeypadClueMark::WriteWhenKnown() {
    if (!keypad || !text) co_return;
    text->text = "";
    co_await Until{&WorldSeed::IsKnown};
    if (keypad && text) text->text = Clue();
}

std::string KeypadClueMark::Clue() const {
    std::string clue, code = keypad->Code();
    bool showedLast = false;
    for (size_t i = 0; i < code.size(); ++i) {
        bool shows = keypad->ClueShowsPosition(clueIndex, int(i));
        if (i > 0 && (shows || showedLast)) clue += separator;
        clue += shows ? std::string(1, code[i]) : blank;
        showedLast = shows;
    }
    return clue;
}
