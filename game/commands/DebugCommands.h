// What developers do to the world from the console, such as "tp egg", "time 17:30" or "triggerevent 3". Awake lists all
// names. Each command is a method of this component and logs what it did.
//
//     DebugCommands.cpp           names; the view, and the player
//     DebugCommands_Egg.cpp       shell, flesh and heat
//     DebugCommands_Day.cpp       time, work orders, events and endings
//     DebugCommands_Facility.cpp  doors, robots, machines and tools
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "engine/objects/Routine.h"
#include "game/words/ResourceType.h"

#include <string>
#include <string_view>
#include <vector>

class FreeCam;
class WorldEvent;

class DebugCommands : public Component {
    COMPONENT(DebugCommands, Component);

public:
    struct TeleportTarget {
        std::string name;
        Ref<GameObject> target;
        RECORD(TeleportTarget);
    };

    // The view, and the player
    void ToggleHud();
    void ToggleFly();
    void ToggleCinematicMode();
    void ToggleFreeCam();
    void ToggleNameplates();
    void Teleport(std::string_view name);

    // The egg. Checks run on any peer, on its own terrain.
    void VerifyTerrainBaseline();
    void VerifyTerrainSnapshot();
    void AuditTerrainMeshes();
    void HealTerrain();
    void HealShell();
    void HealHotSpots();
    void HeatAtPlayer();
    void ReportDangerAtPlayer();
    void SeedDangerClusters(std::string_view count);
    void GiveDeposits();

    // The day
    void TimeSet(std::string_view time);
    void ToggleTime();
    void CompleteWorkOrder();
    void SimulateShiftComplete() { SimulateShiftCompleteMode("exceed"); }
    void SimulateShiftCompleteMode(std::string_view mode);
    void SimulateEnding(std::string_view words);
    void TriggerEvent(std::string_view index);

    // The facility
    void OpenAllGarageTerminals();
    void OpenAllQuartersDoors();
    void OpenGateway();
    void LevelUpAllBots();
    void BreakAllDrones();
    void UnlockAllShopCatalogs();
    void ToggleToolboxCheat();
    void ArcadeDummyScores();
    void ArcadeClearScores();
    void TimelapseCaptureNow();
    void TimelapseTogglePreview();
    void TimelapseExportTest();

protected:
    void Awake() override;

private:
    void Bind(std::string_view name, void (DebugCommands::*operation)());
    void Bind(std::string_view name, void (DebugCommands::*operation)(std::string_view argument));
    static bool WarnNotServer(const char* operation); // true if this peer has no server

    void LogTeleportTargets() const;
    static void LogEventRoster(const std::vector<Ref<WorldEvent>>& roster, const std::string& header);
    Routine CheckSnapshot();
    Routine RunEventLater(Ref<WorldEvent> event, int index);
    Routine OpenGatewayLater();

    // Set in the scene.
    std::vector<TeleportTarget> teleportTargets;
    Ref<FreeCam> freeCam;
    ResourceType debugDepositType = ResourceType::EggChalaziteCrystal;
    int debugDepositCount = 3;
    float debugDepositSpread = 0.5f;
    float debugHealAmount = 0.25f;
    int debugHealShellDepth = 1;
    float debugHeatActivity = 40;
    float triggerEventDelaySeconds = 10, openGatewayDelaySeconds = 5; // time to get to where it happens

    bool _isHudHidden = false;
    RoutineHandle _pendingTriggerEvent, _pendingGateway;
};
