// The three slots for saved worlds: their files, which one is being played, and whether it starts a new game. The two
// game modes have separate slots.
#pragma once

#include "engine/data/FileLock.h"
#include "engine/data/Type.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

// What menus know about a slot without opening its world.
struct SlotSaveMeta {
    int day = 0;
    int balanceCents = 0; // of the whole crew
    int saveVersion = 0;
    RECORD(SlotSaveMeta);
};

class SaveSlots {
public:
    static constexpr int SlotCount = 3;
    static constexpr int SaveVersion = 2;

    static SaveSlots& Current();

    int selectedSlot = 0;
    bool startNewGame = true;
    bool handoffDone = false; // the menu has prepared the slot

    static bool KeepsFiles(); // false in tests and pictures, which leave nothing behind
    static std::string WorldPath(int slot);
    static std::string NightBeforePath(int slot); // used if the last night can't be read
    static std::string BaselinePath(int slot);
    static std::string MetaPath(int slot);
    static std::string RunPath(int slot);
    static std::string TimelapseDir(int slot);

    static bool SlotExists(int slot);
    static std::optional<SlotSaveMeta> ReadMeta(int slot); // if damaged, it is rebuilt from the world
    static void WriteMeta(int slot, const SlotSaveMeta& meta);
    static bool IsCompatible(const std::optional<SlotSaveMeta>& meta);

    // For the next session, until Leave. If the slot can't be played, returns the key of a text that says why: its
    // contents can't be checked and might be overwritten, a newer game saved it, or another program is playing it.
    std::string Choose(int slot);
    void Leave() { _inUse.reset(); }
    bool PrepareSlot(int slot); // returns whether it begins a new game
    bool DeleteSlot(int slot);  // and any copies set aside; false while another program is playing it
    // The seed comes from the file that will be loaded, which is the latest one that can be read.
    void ResolveWorldSeed(int slot, bool newGame);
    const std::string& Readable() const { return _readable; } // empty: none
    const std::vector<std::string>& Unreadable() const { return _unreadable; }

private:
    std::string _readable;
    std::vector<std::string> _unreadable; // files newer than that
    std::unique_ptr<FileLock> _inUse;
};
