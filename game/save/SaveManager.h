// Keeps the world: writes it each night, and brings it back when it is continued. What belongs to it, its owners
// enter as SaveParts.
//
//     save->SaveCheckpoint();
//     co_await Until{[&] { return !save->IsSaving(); }};
//     if (save->HasSaved()) ShowNotice();
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Event.h"
#include "engine/objects/Routine.h"

#include <memory>
#include <string>

class Json;

class SaveManager : public Component {
    COMPONENT(SaveManager, Component);

public:
    static constexpr const char* EverHeldKey = "everHeld"; // of an item that somebody has picked up

    static SaveManager* Instance();
    static bool LoadInProgress(); // the world must not change in other ways
    static float LoadProgress();
    static int Today(); // CurrentDay, or 0 in scenes that nothing saves

    int CurrentDay() const { return _currentDay; } // nights since the world began; players see one more
    bool HasBaseline() const;                      // the first shift of this world has begun

    // On the host. Both take several frames.
    void SaveCheckpoint(); // each night; a new day begins, whether it can be written or not
    void EnsureBaseline(); // at the start of each shift
    bool IsSaving() const { return _writing.IsRunning(); }
    bool HasSaved() const { return _saved; } // the last save reached the disk

    void Load();
    bool SealedToHost() const { return _sealedToHost; } // the loaded file was written by this host
    static Event<>& GroundItemsRestored();

protected:
    void Awake() override;

private:
    struct File {
        bool ok = false, sealedToHost = false;
        std::string error;
        std::shared_ptr<const Json> world;
    };

    Routine WriteSnapshot(std::string path, int dayNumber, bool writeMeta);
    Routine LoadAsync();
    Routine RestoreParts(std::shared_ptr<const Json> world);
    void KeepAside(std::string path);

    int _currentDay = 0;
    bool _loading = false, _saved = false, _sealedToHost = false;
    float _loadProgress = 0;
    RoutineHandle _writing;
};
