#include "game/settings/Settings.h"

#include "engine/audio/AudioMixer.h"
#include "engine/base/Log.h"
#include "engine/data/Files.h"
#include "engine/data/Json.h"
#include "engine/effects/CameraShaker.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Graphics.h"
#include "engine/render/Quality.h"
#include "engine/render/RenderPass.h"
#include "engine/window/Window.h"
#include "game/settings/DebugConsole.h"
#include "game/settings/FogSettings.h"
#include "game/settings/PlayerOptions.h"
#include "game/words/LocalizationManager.h"

#include <algorithm>
#include <filesystem>

DESCRIBE_RECORD(PlayerVoiceVolume, steamId, volume)
DESCRIBE_RECORD(Settings, masterVolume, musicVolume, ambianceVolume, sfxVolume, voiceVolume, micVolume,
                playerVoiceVolumes, fullscreenMode, resolutionWidth, resolutionHeight, vSyncIndex,
                antiAliasingIndex, ambientOcclusionIndex, shadowsIndex, volumetricsQuality, screenDither,
                fieldOfView, screenshake, smoothCamera, mouseSensitivity, terminalCursorSpeed, invertY,
                reduceCameraMotion, showTips, showSpeedrunTimer, toggleSprint, toggleCrouch, voiceInputDevice,
                pushToTalk, language, regionalMatchmaking, inviteOnlyLobby, publicLobby, holidayTheme,
                offlineMode, chillMode, bindingOverridesJson, reduceCameraMotionUpgraded)

COMPONENT_CLASS(SettingsManager) { type.order = -1000; }

const Settings* SettingsManager::Current() { return Instance() ? &Instance()->_settings : nullptr; }

void SettingsManager::Awake() {
    if (Instance()) return Destroy(gameObject);
    *s_instance = this;
    gameObject.Persist();
    const std::string& folder = Peer::Current().options.dataFolder;
    if (!folder.empty()) _path = folder + "/settings.json";
    if (const Window* window = Window::Current())
        _screenModes = ScreenModes(window->DisplayModes(), window->Desktop());
    DebugConsole::RegisterCommand("fog", FogSettings::Command);
    LoadSettings();
}

void SettingsManager::OnDestroy() {
    if (_isUnwritten) WriteToDisk();
}

// The file

void SettingsManager::LoadSettings() {
    // Where a processor draws, the most expensive effects start switched off. Without a window only the egg's pictures
    // are drawn, usually by a processor, and the device isn't known yet.
    if (Peer::Current().options.headless || Graphics::GetDevice().isSoftware)
        _settings.antiAliasingIndex = 0, _settings.volumetricsQuality = 1;
    if (!_path.empty() && FileExists(_path)) {
        try {
            Read(Json::Parse(ReadTextFile(_path), "settings.json"));
        } catch (const std::exception& error) {
            _lostSome = true;
            LogError("[Settings] settings.json unreadable, using defaults: {}", error.what());
            std::string kept = std::filesystem::path(_path).replace_extension(".corrupt.json");
            try {
                MoveFile(_path, kept);
                LogError("[Settings] unreadable settings kept as '{}'", kept);
            } catch (const FileError& problem) {
                LogError("[Settings] couldn't move the unreadable settings.json aside: {}", problem.what());
            }
        }
    }
    // Older files lack this setting, so it is turned on once.
    if (_settings.reduceCameraMotionUpgraded == 0)
        _settings.reduceCameraMotion = _settings.reduceCameraMotionUpgraded = 1;
}

// A value that can't be read costs only itself.
void SettingsManager::Read(const Json& file) {
    file.GetMembers(); // throws unless it is an object
    const Settings defaults = _settings;
    for (const Type::Field& field : TypeOf<Settings>().Fields()) {
        const Json* value = file.Find(field.name);
        void* place = reinterpret_cast<std::byte*>(&_settings) + field.offset;
        try {
            if (value) field.type().ReadJson(*value, place, {});
        } catch (const JsonError& error) {
            field.type().Copy(place, reinterpret_cast<const std::byte*>(&defaults) + field.offset);
            _lostSome = true;
            LogError("[Settings] '{}' in settings.json is unreadable, using the default: {}", field.name,
                     error.what());
        }
    }
}

void SettingsManager::SaveSettings() {
    ApplySettings();
    PersistSettings();
}

void SettingsManager::PersistSettings() {
    _isUnwritten = true;
    _writeToDiskRoutine.Stop();
    _writeToDiskRoutine = StartRoutine(WriteLater());
}

void SettingsManager::StoreLanguage(std::string_view language) {
    SettingsManager* manager = Instance();
    if (!manager || manager->_settings.language == language) return;
    manager->_settings.language = language;
    manager->PersistSettings();
}

Routine SettingsManager::WriteLater() {
    co_await RealSeconds{diskWriteDebounce};
    WriteToDisk();
}

void SettingsManager::WriteToDisk() {
    // Without a window nobody has chosen anything, and nobody knows what the machine's graphics can do.
    if (_path.empty() || Peer::Current().options.headless) return;
    std::string json = ToJson(_settings, true), temporary = _path + ".tmp";
    try {
        WriteFile(temporary, AsBytes(json));
        try {
            MoveFile(temporary, _path);
        } catch (const FileError& error) {
            LogWarning("[Settings] atomic save failed ({}), writing settings.json directly", error.what());
            WriteFile(_path, AsBytes(json));
            DeleteFile(temporary);
        }
        _isUnwritten = false;
    } catch (const FileError& error) {
        // The next write tries again, or at the latest the one at the end.
        LogError("[Settings] {}", error.what());
    }
}

// What follows from the settings

int SettingsManager::ResolutionIndex() {
    return _screenModes.Find({_settings.resolutionWidth, _settings.resolutionHeight});
}

void SettingsManager::ApplySettings() {
    const Settings& s = _settings;
    static constexpr int samples[] = {1, 2, 4, 8};
    Quality::Settings& quality = Quality::Current();
    quality.samples = s.antiAliasingIndex >= 0 && s.antiAliasingIndex < 4 ? samples[s.antiAliasingIndex] : 1;
    quality.shadowDistance = s.shadowsIndex == 1 ? Quality::Settings().shadowDistance : 0;

    RenderPasses::Switch("AmbientOcclusion", s.ambientOcclusionIndex == 1);
    RenderPasses::Switch("ScreenDither", s.screenDither == 1);
    FogSettings::Apply(s.volumetricsQuality);
    if (Window* window = Window::Current()) {
        WindowMode mode = s.fullscreenMode == 0   ? WindowMode::Windowed
                          : s.fullscreenMode == 2 ? WindowMode::Exclusive
                                                  : WindowMode::Borderless;
        if (_screenModes.Request(ResolutionIndex(), mode)) {
            _resolutionCheck.Stop();
            _resolutionCheck = StartRoutine(_screenModes.Check());
        }
        window->SetSwapInterval(s.vSyncIndex);
        if (quality.pictureTime == 0) { // sharpness adjusts itself from here
            quality.pictureTime = 0.025;
            if (Graphics::GetDevice().isSoftware) quality.sharpness = 0.6f;
        }
    }

    auto decibels = [](float volume) { return 20 * Log(Max(volume, 1e-4f)) / Log(10); };
    const std::pair<const char*, float> volumes[] = {
        {"MasterVolume", s.masterVolume},    {"MusicVolume", s.musicVolume}, {"SfxVolume", s.sfxVolume},
        {"VoiceVolume", s.voiceVolume},      {"UISfxVolume", s.sfxVolume},   {"UIVoiceVolume", s.voiceVolume},
        {"AmbianceVolume", s.ambianceVolume}};
    for (auto [name, volume] : volumes) AudioMixer::Main().Set(name, decibels(volume));

    CameraShaker::SwitchAll(s.screenshake == 1);
    PlayerOptions& player = PlayerOptions::Current();
    player.LookSensitivity = s.mouseSensitivity;
    player.CursorSpeedScale =
        Clamp(s.terminalCursorSpeed, PlayerOptions::MinCursorSpeedScale, PlayerOptions::MaxCursorSpeedScale);
    player.InvertY = s.invertY == 1;
    player.HorizontalFov = Clamp(s.fieldOfView, PlayerOptions::MinFov, PlayerOptions::MaxFov);
    player.LookSmoothingEnabled = s.smoothCamera == 1;
    player.ReduceCameraMotion = s.reduceCameraMotion == 1;
    player.ToggleSprintEnabled = s.toggleSprint == 1;
    player.ToggleCrouchEnabled = s.toggleCrouch == 1;

    if (LocalizationManager* localization = LocalizationManager::Instance())
        localization->SetLanguage(s.language);
}

float SettingsManager::PlayerVoiceVolumeOf(uint64_t steamId) const {
    for (const PlayerVoiceVolume& entry : _settings.playerVoiceVolumes)
        if (entry.steamId == steamId && steamId != 0) return entry.volume;
    return 1;
}

void SettingsManager::SetPlayerVoiceVolume(uint64_t steamId, float volume) {
    if (steamId == 0) return;
    auto& entries = _settings.playerVoiceVolumes;
    auto entry =
        std::find_if(entries.begin(), entries.end(), [&](auto& each) { return each.steamId == steamId; });
    if (Approximately(volume, 1)) {
        if (entry == entries.end()) return;
        entries.erase(entry);
    } else if (entry != entries.end()) {
        entry->volume = volume;
    } else {
        entries.push_back({steamId, volume});
    }
    SaveSettings();
}
