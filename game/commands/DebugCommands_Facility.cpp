#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/arcade/cabinet/ArcadeGameBase.h"
#include "game/cameras/timelapse/TimelapseCapture.h"
#include "game/cameras/timelapse/TimelapseMp4Export.h"
#include "game/commands/DebugCommands.h"
#include "game/facility/Door.h"
#include "game/facility/LabGateway.h"
#include "game/facility/QuartersDoor.h"
#include "game/fleet/drones/DeliveryDrone.h"
#include "game/fleet/garage/GarageTerminal.h"
#include "game/fleet/robots/BotBreakdown.h"
#include "game/fleet/robots/BotLevel.h"
#include "game/save/SaveSlots.h"
#include "game/scaffold/Toolbox.h"
#include "game/shop/ShopApp.h"

#include <filesystem>

// Doors

void DebugCommands::OpenAllGarageTerminals() {
    if (WarnNotServer(__func__)) return;
    std::vector<GarageTerminal*> terminals = GameObject::FindAll<GarageTerminal>();
    for (GarageTerminal* terminal : terminals) terminal->ServerForceUnlock();
    int opened = 0;
    for (Door* door : GameObject::FindAll<Door>(true)) {
        if (door->DoorId().empty() || door->IsOpen()) continue;
        door->ServerOpen();
        ++opened;
    }
    LogInfo("[DebugCommands] Unlocked {} garage terminal(s), opened {} door(s)", terminals.size(), opened);
}

void DebugCommands::OpenAllQuartersDoors() {
    if (WarnNotServer(__func__)) return;
    std::vector<QuartersDoor*> doors = GameObject::FindAll<QuartersDoor>();
    for (QuartersDoor* door : doors) door->ServerOpen();
    LogInfo("[DebugCommands] Opened {} quarters door(s)", doors.size());
}

void DebugCommands::OpenGateway() {
    if (WarnNotServer(__func__)) return;
    std::vector<LabGateway*> gateways = LabGateway::All();
    if (gateways.empty()) return LogWarning("[DebugCommands] No LabGateway in the scene");
    if (std::ranges::all_of(gateways, &LabGateway::HasOpened))
        return LogWarning("[DebugCommands] The gateway is already open");
    _pendingGateway.Stop();
    _pendingGateway = StartRoutine(OpenGatewayLater());
    LogInfo("[DebugCommands] Gateway opens in {:.0f}s", openGatewayDelaySeconds);
}

Routine DebugCommands::OpenGatewayLater() {
    co_await RealSeconds{openGatewayDelaySeconds};
    if (!NetworkServer::IsActive()) co_return;
    LabGateway::ServerOpenAll();
    LogInfo("[DebugCommands] Gateway opened");
}

// Robots

void DebugCommands::LevelUpAllBots() {
    if (WarnNotServer(__func__)) return;
    int levelled = 0, maxed = 0, notBought = 0;
    for (BotLevel* bot : GameObject::FindAll<BotLevel>()) {
        if (bot->Level() >= bot->MaxLevel()) {
            ++maxed;
        } else if (!bot->CanRaiseLevel()) {
            ++notBought;
        } else {
            bot->ServerSetLevel(bot->Level() + 1);
            ++levelled;
        }
    }
    LogInfo("[DebugCommands] Levelled up {} robot(s), {} already maxed, {} not bought, {} total", levelled,
            maxed, notBought, levelled + maxed + notBought);
}

void DebugCommands::BreakAllDrones() {
    if (WarnNotServer(__func__)) return;
    int broken = 0;
    for (BotBreakdown* bot : std::vector(BotBreakdown::All())) {
        if (bot->IsBroken() || !bot->IsPurchased() || !bot->gameObject.Get<DeliveryDrone>()) continue;
        bot->ServerBreak();
        ++broken;
    }
    LogInfo("[DebugCommands] Broke down {} drone(s)", broken);
}

// Machines and tools

void DebugCommands::UnlockAllShopCatalogs() {
    if (WarnNotServer(__func__)) return;
    ShopApp::ServerDebugUnlockAllCatalogs();
    LogInfo("[DebugCommands] Unlocked all catalogs on {} shop(s)", GameObject::FindAll<ShopApp>().size());
}

void DebugCommands::ToggleToolboxCheat() {
    if (WarnNotServer(__func__)) return;
    bool isOn = Toolbox::DebugInfinite() = !Toolbox::DebugInfinite();
    if (!isOn) return LogInfo("[DebugCommands] Toolbox cheat OFF");
    std::vector<Toolbox*> boxes = GameObject::FindAll<Toolbox>(true);
    for (Toolbox* box : boxes) box->Refill(box->MaxPieces());
    LogInfo("[DebugCommands] Toolbox cheat ON, {} box(es) refilled", boxes.size());
}

void DebugCommands::ArcadeDummyScores() { ArcadeGameBase::DebugSetDummyScores(true); }
void DebugCommands::ArcadeClearScores() { ArcadeGameBase::DebugSetDummyScores(false); }

// The egg's timelapse

static TimelapseCapture* FindTimelapse() {
    auto* capture = GameObject::Find<TimelapseCapture>();
    if (!capture) LogError("[DebugCommands] No TimelapseCapture in the scene.");
    return capture;
}

void DebugCommands::TimelapseCaptureNow() {
    if (TimelapseCapture* capture = FindTimelapse()) capture->DebugCaptureToDisk();
}

void DebugCommands::TimelapseTogglePreview() {
    if (TimelapseCapture* capture = FindTimelapse()) capture->DebugTogglePreview();
}

void DebugCommands::TimelapseExportTest() {
    if (!SaveSlots::KeepsFiles()) return LogWarning("[DebugCommands] This program doesn't save files");
    std::string folder = Peer::Current().options.dataFolder + "/timelapse_debug";
    std::error_code ignored; // the export reports it
    std::filesystem::create_directories(folder, ignored);
    std::string path = FormatText("{0}/timelapse_{1:yyyyMMdd_HHmmss}.mp4", {folder, LocalTime()});
    LogInfo("[DebugCommands] Timelapse MP4 export started");
    StartRoutine(TimelapseMp4Export::DebugRun(path, 4, 2500000, [](const std::string& result) {
        LogInfo("[DebugCommands] Timelapse MP4 export: {}", result);
    }));
}
