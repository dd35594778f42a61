#include "game/devtools/ScreenshotTool.h"

#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/input/Input.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Tween.h"
#include "engine/render/Screen.h"

#include <filesystem>

COMPONENT_CLASS(ScreenshotTool) { FIELDS(superSize, delay); }

void ScreenshotTool::Update() {
    if (Input::Current().WasPressed(Key::F11)) CallLater(gameObject, delay, [this] { Capture(); });
}

void ScreenshotTool::Capture() const {
    const std::string& data = Peer::Current().options.dataFolder;
    if (data.empty()) return LogWarning("[ScreenshotTool] This peer doesn't save files");
    std::string folder = data + "/Screenshots";
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    std::string file =
        FormatText("{0}/screenshot_{1:yyyy-MM-dd_HH-mm-ss}.png", {std::string_view(folder), LocalTime()});
    if (error || !Screen::SaveNextFrame(file, superSize))
        return LogWarning("[ScreenshotTool] Couldn't save a screenshot to {}", file);
    LogInfo("[ScreenshotTool] Saved screenshot to {}", file);
}
