// Which of the world's slots is played, and whether it begins anew.
#pragma once

class SaveSlots {
public:
    static SaveSlots& Current();

    int selectedSlot = 0;
    bool startNewGame = true;
    bool handoffDone = false; // the menu has prepared the slot

    bool PrepareSlot(int slot); // whether it begins a new game
    void ResolveWorldSeed(int slot, bool newGame);
    void LoadWorld(); // of the selected slot, over several frames
};
