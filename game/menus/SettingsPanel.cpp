#include "game/menus/SettingsPanel.h"

#include "engine/audio/Microphone.h"
#include "engine/objects/GameObject.h"
#include "engine/ui/controls/Dropdown.h"
#include "engine/ui/controls/Slider.h"
#include "engine/ui/controls/Toggle.h"
#include "game/menus/HoverHint.h"
#include "game/notices/Tips.h"
#include "game/settings/PlayerOptions.h"
#include "game/words/LocalizationManager.h"
#include "game/words/LocalizedText.h"

#include <algorithm>

COMPONENT_CLASS(SettingsPanel) { FIELDS(list, heading, slider, toggle, dropdown, button); }

static void Change(const std::function<void(Settings&)>& change) {
    change(SettingsManager::Instance()->GetSettings());
    SettingsManager::Instance()->SaveSettings();
}

void SettingsPanel::Awake() {
    if (!SettingsManager::Instance()) return;
    AddRow(heading, "Settings_Game");
    AddLanguages();
    AddSwitch("Settings_SpeedrunTimer", &Settings::showSpeedrunTimer);
    AddSwitch("Settings_Tips", &Settings::showTips);
    GameObject& resetTips = AddRow(button, "Settings_ResetTips");
    resetTips.GetInChildren<Button>()->clicked.Add(this, &Tips::ResetSeen);
    _refresh.push_back([&resetTips](const Settings&) { resetTips.SetActive(Tips::RecordReady()); });

    AddRow(heading, "Settings_Control");
    AddSlider("Settings_Sensitivity", &Settings::mouseSensitivity, {0.01f, 0.3f}, 1000);
    AddSlider("Settings_CursorSpeed", &Settings::terminalCursorSpeed,
              {PlayerOptions::MinCursorSpeedScale, PlayerOptions::MaxCursorSpeedScale});
    AddSwitch("Settings_InvertY", &Settings::invertY);
    AddSwitch("Settings_ToggleSprint", &Settings::toggleSprint);
    AddSwitch("Settings_ToggleCrouch", &Settings::toggleCrouch);

    AddRow(heading, "Settings_Sound");
    AddSlider("Settings_MasterVolume", &Settings::masterVolume);
    AddSlider("Settings_MusicVolume", &Settings::musicVolume);
    AddSlider("Settings_AmbianceVolume", &Settings::ambianceVolume);
    AddSlider("Settings_SfxVolume", &Settings::sfxVolume);
    AddSlider("Settings_VoiceVolume", &Settings::voiceVolume);
    AddMicrophones();
    AddSlider("Settings_MicVolume", &Settings::micVolume);
    AddSwitch("Settings_PushToTalk", &Settings::pushToTalk);

    AddRow(heading, "Settings_View");
    AddSlider("Settings_FieldOfView", &Settings::fieldOfView, {PlayerOptions::MinFov, PlayerOptions::MaxFov},
              1);
    AddSwitch("Settings_SmoothCamera", &Settings::smoothCamera);
    AddSwitch("Settings_Screenshake", &Settings::screenshake);

    AddRow(heading, "Settings_Picture");
    AddChoice(
        "Settings_Fullscreen", &Settings::fullscreenMode,
        {"Settings_Fullscreen_Windowed", "Settings_Fullscreen_Borderless", "Settings_Fullscreen_Exclusive"});
    AddResolutions();
    AddSwitch("Settings_VSync", &Settings::vSyncIndex);
    AddChoice("Settings_AntiAliasing", &Settings::antiAliasingIndex, {"Common_Off", "2x", "4x", "8x"});
    AddSwitch("Settings_AmbientOcclusion", &Settings::ambientOcclusionIndex);
    AddSwitch("Settings_Shadows", &Settings::shadowsIndex);
    AddChoice("Settings_Fog", &Settings::volumetricsQuality,
              {"Common_Off", "Settings_Quality_Low", "Settings_Quality_Medium", "Settings_Quality_High"});
    AddSwitch("Settings_ScreenDither", &Settings::screenDither);

    LocalizationManager::LanguageChanged().Add(this, [this] { Refresh(); });
}

void SettingsPanel::OnEnable() { Refresh(); }

void SettingsPanel::Refresh() const {
    if (const Settings* settings = SettingsManager::Current())
        for (const auto& show : _refresh) show(*settings);
}

// Rows

GameObject& SettingsPanel::AddRow(const Ref<GameObject>& original, const char* key) {
    GameObject& row = Instantiate(*original, &list->transform);
    row.name = key;
    row.SetActive(true);
    row.GetInChildren<LocalizedText>()->SetKey(key);
    std::string hint = std::string(key) + "_Hint";
    if (LocalizationManager::Has(hint)) row.Add<HoverHint>().key = hint;
    return row;
}

void SettingsPanel::AddSlider(const char* key, float Settings::*value, Vector2 range, float unit) {
    GameObject& row = AddRow(slider, key);
    auto& control = *row.GetInChildren<Slider>();
    auto& figure = *row.transform.FindChild("Value")->gameObject.Get<UiText>();
    control.SetRange(range.x, range.y, unit == 1);
    auto tell = [&, unit] { figure.text = std::to_string(RoundToInt(control.Value() * unit)); };
    control.changed.Add(this, [value, tell](float to) {
        Change([&](Settings& settings) { settings.*value = to; });
        tell();
    });
    _refresh.push_back([&control, value, tell](const Settings& settings) {
        control.SetValueSilently(settings.*value);
        tell();
    });
}

void SettingsPanel::AddSwitch(const char* key, int Settings::*value) {
    auto& control = *AddRow(toggle, key).GetInChildren<Toggle>();
    control.changed.Add(this, [value](bool on) { Change([&](Settings& s) { s.*value = on; }); });
    _refresh.push_back([&control, value](const Settings& s) { control.SetOnSilently(s.*value == 1); });
}

void SettingsPanel::AddChoice(const char* key, std::function<Words()> choices,
                              std::function<int(const Settings&)> chosen,
                              std::function<void(Settings&, int, const std::string&)> choose) {
    auto& control = *AddRow(dropdown, key).GetInChildren<Dropdown>();
    control.chosen.Add(this, [&control, choose](int to) {
        Change([&](Settings& settings) { choose(settings, to, control.Options()[size_t(to)]); });
    });
    _refresh.push_back([&control, choices, chosen](const Settings& settings) {
        if (Words now = choices(); now != control.Options()) control.SetOptions(now);
        control.SetValue(chosen(settings));
    });
}

void SettingsPanel::AddChoice(const char* key, int Settings::*value, std::vector<const char*> choices) {
    AddChoice(
        key,
        [choices] {
            Words words;
            for (const char* choice : choices) words.push_back(LocalizationManager::Get(choice));
            return words;
        },
        [value](const Settings& settings) { return settings.*value; },
        [value](Settings& settings, int to, auto&) { settings.*value = to; });
}

void SettingsPanel::AddLanguages() {
    LocalizationManager* manager = LocalizationManager::Instance();
    if (!manager) return;
    AddChoice(
        "Settings_Language",
        [manager] {
            Words names;
            for (const std::string& language : manager->AvailableLanguages())
                names.push_back(LocalizationManager::NativeName(language));
            return names;
        },
        [manager](const Settings&) {
            const Words& languages = manager->AvailableLanguages();
            return int(std::ranges::find(languages, manager->CurrentLanguage()) - languages.begin());
        },
        [manager](Settings& settings, int to, auto&) {
            settings.language = manager->AvailableLanguages()[size_t(to)];
        });
}

void SettingsPanel::AddResolutions() {
    SettingsManager& manager = *SettingsManager::Instance();
    if (manager.AvailableResolutions().empty()) return; // without a window
    AddChoice(
        "Settings_Resolution",
        [&manager] {
            Words sizes;
            for (const DisplayMode& mode : manager.AvailableResolutions())
                sizes.push_back(fmt::format("{} x {}", mode.size.x, mode.size.y));
            return sizes;
        },
        [&manager](const Settings&) { return manager.ResolutionIndex(); },
        [&manager](Settings& settings, int to, auto&) {
            Vector2Int size = manager.AvailableResolutions()[size_t(to)].size;
            settings.resolutionWidth = size.x, settings.resolutionHeight = size.y;
            manager.RenewWindowSize();
        });
}

void SettingsPanel::AddMicrophones() {
    auto devices = [] {
        Words names{LocalizationManager::Get("Settings_SystemDefault")};
        for (std::string& device : Microphone::Devices()) names.push_back(std::move(device));
        return names;
    };
    AddChoice(
        "Settings_Microphone", devices,
        [devices](const Settings& settings) {
            Words names = devices();
            auto chosen = std::ranges::find(names, settings.voiceInputDevice);
            return chosen == names.end() ? 0 : int(chosen - names.begin());
        },
        [](Settings& settings, int to, const std::string& name) {
            settings.voiceInputDevice = to == 0 ? "" : name;
        });
}
