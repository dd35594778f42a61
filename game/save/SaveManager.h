// Keeps the world: saves it each night, and restores it when a game is continued. Subsystems register the parts that
// they want saved as SaveParts.
//
//     SaveManager.cpp         each night's save, and loading
//     SaveManager_Reload.cpp  replaces the running world with another state
//
//     save->SaveCheckpoint();
//     co_await Until{[&] { return !save->IsSaving(); }};
//     if (save->HasSaved()) ShowNotice();
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Event.h"
#include "engine/objects/Routine.h"
#include "engine/objects/Singleton.h"
#include "game/save/SaveOrder.h"

#include <memory>
#include <string>

class Json;
struct FinanceSaveData;
struct SlotSaveMeta;

class SaveManager : public Component, public Singleton<SaveManager> {
    COMPONENT(SaveManager, Component);

public:
    static constexpr const char* EverHeldKey = "everHeld"; // for items that somebody has picked up

    static bool LoadInProgress(); // nothing else should change the world during that time
    static float LoadProgress();
    // "checkpoint" or "baseline" while that is replacing the running world, otherwise empty.
    static std::string_view Reloading();
    static int Today(); // CurrentDay, or 0 in scenes that aren't saved

    int CurrentDay() const { return _currentDay; } // nights since the world began; players see one more
    bool HasBaseline() const;                      // this world's first shift has begun

    // On the host. Both take several frames.
    void SaveCheckpoint(); // each night; a new day begins, whether or not saving succeeds
    void EnsureBaseline(); // at the start of each shift
    bool IsSaving() const { return _writing.IsRunning(); }
    bool HasSaved() const { return _saved; } // the last night has been written to disk

    void Load();
    // Replaces the world while the crew is playing: with its last night, or with its first day and new characters.
    void LoadCheckpoint();
    void LoadBaseline();
    void ResetCheckpointToBaseline();                   // in the slot, for whoever continues it
    bool SealedToHost() const { return _sealedToHost; } // the loaded file was written by this host
    static SlotSaveMeta MetaOf(const Json& world);      // throws JsonError
    // Logs what a part could not restore, even if the rest worked. The file is set aside, and the host is told.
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
        std::shared_ptr<const Json> world; // null if it couldn't be read
    };
    // Exists during a load, however the load ends.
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
    static std::string StampOf(const std::string& path);                    // changes whenever the file does
    static std::string KeepAside(const std::string& path, const char* why); // returns the copy's name
    static void KeepDamaged(const std::string& path);
    void EndRestoring(const std::string& path);
    void KeepForeign(const std::string& path);

    void StartReload(const char* name, std::string path, bool newCharacters);
    Routine Reload(std::string path, bool newCharacters);

    int _currentDay = 0;
    bool _loading = false, _saved = false, _sealedToHost = false;
    bool _hasLosses = false; // a part of the loaded file couldn't be restored
    float _loadProgress = 0;
    const char* _reloading = "";
    RoutineHandle _writing;
    // The slot's file when this program last read or wrote it, and when it was last completely sound.
    std::string _knownWorld, _wholeWorld;
};
