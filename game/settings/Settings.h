// The user's settings, their file, and what follows from them.
//
// After changing the current record, call SaveSettings, which applies everything, or PersistSettings if the change is
// already applied. The file is written half a second after the last change.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Routine.h"
#include "engine/objects/Singleton.h"
#include "game/settings/ScreenModes.h"

#include <string>
#include <vector>

// How loud this peer plays one player's voice; 1 is unchanged.
struct PlayerVoiceVolume {
    uint64_t steamId = 0;
    float volume = 1;
    RECORD(PlayerVoiceVolume);
};

// Switches are 1 or 0. The names and their order are the file's.
struct Settings {
    float masterVolume = 0.5f, musicVolume = 0.25f, ambianceVolume = 0.3f, sfxVolume = 0.65f, voiceVolume = 1,
          micVolume = 1;
    std::vector<PlayerVoiceVolume> playerVoiceVolumes;

    int fullscreenMode = 1; // 0 windowed, 1 borderless, 2 exclusive
    int resolutionWidth = 0, resolutionHeight = 0;
    int vSyncIndex = 1;
    int antiAliasingIndex = 2; // 0 off, then 2, 4 and 8 samples
    int ambientOcclusionIndex = 1, shadowsIndex = 1;
    int volumetricsQuality = 2; // 0 off to 3 high
    int screenDither = 1;
    float fieldOfView = 120; // horizontal
    int screenshake = 1, smoothCamera = 1;
    float mouseSensitivity = 0.1f, terminalCursorSpeed = 1;
    int invertY = 0, reduceCameraMotion = 1, showTips = 1, showSpeedrunTimer = 0, toggleSprint = 0,
        toggleCrouch = 1;

    std::string voiceInputDevice; // empty: the system's
    int pushToTalk = 0;
    std::string language = "UNSET";
    int regionalMatchmaking = 1; // kept for the file; nothing reads it
    int inviteOnlyLobby = 0, publicLobby = 0, holidayTheme = 1, offlineMode = 0, chillMode = 0;
    std::string bindingOverridesJson;
    int reduceCameraMotionUpgraded = 0; // the file already has reduceCameraMotion

    RECORD(Settings);
};

class SettingsManager : public Component, public Singleton<SettingsManager> {
    COMPONENT(SettingsManager, Component);

public:
    static const Settings* Current(); // null before the settings are loaded

    Settings& GetSettings() { return _settings; }
    const std::vector<DisplayMode>& AvailableResolutions() const { return _screenModes.Offered(); }
    int ResolutionIndex(); // of the settings' resolution among these
    // The next SaveSettings sets the window's size, even if only the player has changed it.
    void RenewWindowSize() { _screenModes.ForgetRequest(); }
    void SaveSettings();
    void PersistSettings();
    static void StoreLanguage(std::string_view language);
    bool LostSome() const { return _lostSome; } // some of the player's settings, because the file was damaged

    float PlayerVoiceVolumeOf(uint64_t steamId) const;
    void SetPlayerVoiceVolume(uint64_t steamId, float volume); // 1 removes the player's entry

protected:
    void Awake() override;
    void Start() override { SaveSettings(); }
    void OnDestroy() override;

private:
    void LoadSettings();
    void Read(const Json& file);
    void ApplySettings();
    Routine WriteLater();
    void WriteToDisk();

    static constexpr double diskWriteDebounce = 0.5; // real seconds
    std::string _path;
    Settings _settings;
    ScreenModes _screenModes;
    bool _isUnwritten = false, _lostSome = false;
    RoutineHandle _writeToDiskRoutine, _resolutionCheck;
};
