// Keeps the world: writes it each night, and brings it back when it is continued. What belongs to it, its owners
// enter as SaveParts.
//
//     SaveManager.cpp          each night's save, and loading
//     SaveManager_Reload.cpp   another state takes the place of the running world
//
//     save->SaveCheckpoint();
//     co_await Until{[&] { return !save->IsSaving(); }};
//     if (save->HasSaved()) ShowNotice();
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Event.h"
#include "engine/objects/Routine.h"
#include "game/save/SaveOrder.h"

#include <memory>
#include <string>

class Json;
struct FinanceSaveData;
struct SlotSaveMeta;

class SaveManager : public Component {
    COMPONENT(SaveManager, Component);

public:
    static constexpr const char* EverHeldKey = "everHeld"; // of an item that somebody has picked up

    static SaveManager* Instance();
    static bool LoadInProgress(); // the world must not change in other ways
    static float LoadProgress();
    // "checkpoint" or "baseline" while that takes the place of the running world, else empty.
    static std::string_view Reloading();
    static int Today(); // CurrentDay, or 0 in scenes that nothing saves

    int CurrentDay() const { return _currentDay; } // nights since the world began; players see one more
    bool HasBaseline() const;                      // the first shift of this world has begun

    // On the host. Both take several frames.
    void SaveCheckpoint(); // each night; a new day begins, whether it can be written or not
    void EnsureBaseline(); // at the start of each shift
    bool IsSaving() const { return _writing.IsRunning(); }
    bool HasSaved() const { return _saved; } // the last night reached the disk

    void Load();
    // Put the world back while the crew plays: to its last night, or to its first day with new characters.
    void LoadCheckpoint();
    void LoadBaseline();
    void ResetCheckpointToBaseline();                   // the slot's world, for whoever continues it
    bool SealedToHost() const { return _sealedToHost; } // the loaded file was written by this host
    static SlotSaveMeta MetaOf(const Json& world);      // throws JsonError
    // Logs what a part could not restore, though it did the rest: the file is kept aside, and the host told.
    static void ReportLoss(std::string_view what);
    static Event<>& GroundItemsRestored();
    static Event<int>& CheckpointBegins(); // each night, before anything is written to the slot

protected:
    void Awake() override;

private:
    struct File {
        std::string path;
        bool sealedToHost = false;
        std::string error;
        std::shared_ptr<const Json> world; // none when it could not be read
    };
    // Lasts as long as a load, however that ends.
    struct Loading {
        Ref<SaveManager> manager;
        explicit Loading(SaveManager& manager, const char* reloading = "");
        ~Loading();
    };

    static int DayOf(const Json& world);
    static SlotSaveMeta MetaOf(int dayNumber, const FinanceSaveData& finance);
    Routine WriteSnapshot(std::string path, int dayNumber, bool writeMeta);
    Routine LoadAsync();
    Routine ReadWorld(File* file);
    Routine WaitForGeneratedParts();
    Routine RestoreParts(const File* file, std::span<const SaveMember> order);
    static std::string StampOf(const std::string& path); // tells one state of a file from the next
    static std::string KeepAside(const std::string& path, const char* why); // gives the copy's name
    static void KeepDamaged(const std::string& path);
    void EndRestoring(const std::string& path);
    void KeepForeign(const std::string& path);

    void StartReload(const char* name, std::string path, bool newCharacters);
    Routine Reload(std::string path, bool newCharacters);

    int _currentDay = 0;
    bool _loading = false, _saved = false, _sealedToHost = false;
    bool _hasLosses = false; // some part of the loaded file could not be restored
    float _loadProgress = 0;
    const char* _reloading = "";
    RoutineHandle _writing;
    // The slot's file, as this program last read or wrote it; and as it was when all of it was sound.
    std::string _knownWorld, _wholeWorld;
};
