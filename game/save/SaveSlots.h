// The three slots of saved worlds: their files, which one is played, and whether it begins anew. The two game
// modes have slots of their own.
#pragma once

#include "engine/data/FileLock.h"
#include "engine/data/Type.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

// What menus know of a slot without opening its world.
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
    static std::string NightBeforePath(int slot); // for when the last night can't be read
    static std::string BaselinePath(int slot);
    static std::string MetaPath(int slot);
    static std::string RunPath(int slot);
    static std::string TimelapseDir(int slot);

    static bool SlotExists(int slot);
    static std::optional<SlotSaveMeta> ReadMeta(int slot); // made anew from the world if it is damaged
    static void WriteMeta(int slot, const SlotSaveMeta& meta);
    static bool IsCompatible(const std::optional<SlotSaveMeta>& meta);

    // For the session that begins next, until Leave. Gives the key of a text that tells why it can't be played:
    // nobody knows what is there and might be replaced, a newer game saved it, or another program plays it.
    std::string Choose(int slot);
    void Leave() { _inUse.reset(); }
    bool PrepareSlot(int slot); // whether it begins a new game
    bool DeleteSlot(int slot);  // also copies that were put aside; false while another program plays it
    // The seed comes from the file that is going to be loaded: the last one that can be read.
    void ResolveWorldSeed(int slot, bool newGame);
    const std::string& Readable() const { return _readable; } // empty: none
    const std::vector<std::string>& Unreadable() const { return _unreadable; }

private:
    std::string _readable;
    std::vector<std::string> _unreadable; // newer ones
    std::unique_ptr<FileLock> _inUse;
};
