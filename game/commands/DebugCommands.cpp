#include "game/commands/DebugCommands.h"

#include "engine/base/Log.h"
#include "engine/data/Unicode.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/commands/FreeCam.h"
#include "game/hud/HudCurtain.h"
#include "game/player/Player.h"
#include "game/player/body/PlayerNameplate.h"
#include "game/player/camera/PlayerCamera.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/settings/DebugConsole.h"

#include <fmt/ranges.h>

DESCRIBE_RECORD(DebugCommands::TeleportTarget, name, target)
COMPONENT_CLASS(DebugCommands) {
    FIELDS(teleportTargets, freeCam, debugDepositType, debugDepositCount, debugDepositSpread, debugHealAmount,
           debugHealShellDepth, debugHeatActivity, triggerEventDelaySeconds, openGatewayDelaySeconds);
}

void DebugCommands::Awake() {
    if (!freeCam) LogError("[DebugCommands] freeCam not assigned");

    Bind("hud", &DebugCommands::ToggleHud);
    Bind("fly", &DebugCommands::ToggleFly);
    Bind("cinematic", &DebugCommands::ToggleCinematicMode);
    Bind("freecam", &DebugCommands::ToggleFreeCam);
    Bind("nameplates", &DebugCommands::ToggleNameplates);
    Bind("tp", &DebugCommands::Teleport);

    Bind("checkterrain", &DebugCommands::VerifyTerrainBaseline);
    Bind("checksnapshot", &DebugCommands::VerifyTerrainSnapshot);
    Bind("checkmeshes", &DebugCommands::AuditTerrainMeshes);
    Bind("healterrain", &DebugCommands::HealTerrain);
    Bind("healshell", &DebugCommands::HealShell);
    Bind("healspots", &DebugCommands::HealHotSpots);
    Bind("heat", &DebugCommands::HeatAtPlayer);
    Bind("danger", &DebugCommands::ReportDangerAtPlayer);
    Bind("heatspots", &DebugCommands::SeedDangerClusters);
    Bind("deposits", &DebugCommands::GiveDeposits);

    Bind("time", &DebugCommands::TimeSet);
    Bind("clock", &DebugCommands::ToggleTime);
    Bind("workorder", &DebugCommands::CompleteWorkOrder);
    Bind("shift", &DebugCommands::SimulateShiftCompleteMode);
    Bind("ending", &DebugCommands::SimulateEnding);
    Bind("triggerevent", &DebugCommands::TriggerEvent);

    Bind("garage", &DebugCommands::OpenAllGarageTerminals);
    Bind("quarters", &DebugCommands::OpenAllQuartersDoors);
    Bind("gateway", &DebugCommands::OpenGateway);
    Bind("levelbots", &DebugCommands::LevelUpAllBots);
    Bind("breakdrones", &DebugCommands::BreakAllDrones);
    Bind("catalogs", &DebugCommands::UnlockAllShopCatalogs);
    Bind("toolbox", &DebugCommands::ToggleToolboxCheat);
    Bind("scores", &DebugCommands::ArcadeDummyScores);
    Bind("clearscores", &DebugCommands::ArcadeClearScores);
    Bind("timelapse", &DebugCommands::TimelapseCaptureNow);
    Bind("timelapsepreview", &DebugCommands::TimelapseTogglePreview);
    Bind("mp4", &DebugCommands::TimelapseExportTest);
}

// The console outlives the scene.
void DebugCommands::Bind(std::string_view name, void (DebugCommands::*operation)(std::string_view)) {
    DebugConsole::RegisterCommand(
        name, [self = Ref(this), name = std::string(name), operation](std::string_view argument) {
            if (!self) return DebugConsole::Print("Unknown command: " + name);
            (self.Get()->*operation)(argument);
        });
}

void DebugCommands::Bind(std::string_view name, void (DebugCommands::*operation)()) {
    DebugConsole::RegisterCommand(
        name, [self = Ref(this), name = std::string(name), operation](std::string_view argument) {
            if (!self) return DebugConsole::Print("Unknown command: " + name);
            if (!argument.empty())
                return DebugConsole::Print(
                    fmt::format("Command '{}' doesn't support the given argument(s)", name));
            (self.Get()->*operation)();
        });
}

bool DebugCommands::WarnNotServer(const char* operation) {
    if (!NetworkServer::IsActive()) LogWarning("[DebugCommands] {} is host only", operation);
    return !NetworkServer::IsActive();
}

// The view, and the player

void DebugCommands::ToggleHud() {
    _isHudHidden = !_isHudHidden;
    HudCurtain::Draw(HudCurtain::Developer, _isHudHidden);
    LogInfo("[DebugCommands] HUD {}", _isHudHidden ? "disabled" : "enabled");
}

void DebugCommands::ToggleFly() {
    if (!Player::Local()) return LogWarning("[DebugCommands] No local player to toggle fly");
    PlayerCharacter* character = Player::Local()->GetCharacter();
    if (!character) return LogWarning("[DebugCommands] Local player has no character to fly");
    character->SetFlyMode(!character->FlyMode());
    LogInfo("[DebugCommands] Fly mode {}", character->FlyMode() ? "ON" : "OFF");
}

void DebugCommands::ToggleCinematicMode() {
    bool isOn = PlayerCamera::CinematicMode() = !PlayerCamera::CinematicMode();
    LogInfo("[DebugCommands] Cinematic mode {}", isOn ? "ON" : "OFF");
}

void DebugCommands::ToggleFreeCam() {
    if (!freeCam) return LogError("[DebugCommands] No FreeCam assigned");
    freeCam->Toggle();
}

void DebugCommands::ToggleNameplates() {
    bool isHidden = PlayerNameplate::Hidden() = !PlayerNameplate::Hidden();
    LogInfo("[DebugCommands] Nameplates {}", isHidden ? "hidden" : "shown");
}

void DebugCommands::Teleport(std::string_view name) {
    if (name.empty()) {
        LogWarning("[DebugCommands] Teleport usage: tp <name>");
        return LogTeleportTargets();
    }
    const GameObject* place = nullptr;
    for (const TeleportTarget& each : teleportTargets)
        if (!place && each.target && LowerCase(each.name) == LowerCase(name)) place = each.target.Get();
    if (!place) {
        LogWarning("[DebugCommands] No teleport target named '{}'", name);
        return LogTeleportTargets();
    }
    Player* player = Player::Local();
    if (!player) return LogWarning("[DebugCommands] No local player to teleport");
    if (!player->GetCharacter())
        return LogWarning("[DebugCommands] Local player has no character to teleport");
    player->PlaceLocal(place->transform.Position(), place->transform.Rotation());
    LogInfo("[DebugCommands] Teleported to '{}'", name);
}

void DebugCommands::LogTeleportTargets() const {
    std::vector<std::string_view> names;
    for (const TeleportTarget& each : teleportTargets)
        if (each.target && !each.name.empty()) names.push_back(each.name);
    if (names.empty()) return LogInfo("[DebugCommands] No teleport targets configured");
    LogInfo("[DebugCommands] Teleport targets: {}", fmt::join(names, ", "));
}
