#include "game/menus/KeybindPanel.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/input/ActiveInput.h"
#include "game/input/InputPromptHelper.h"
#include "game/input/InputRebinding.h"
#include "game/menus/KeybindRow.h"
#include "game/words/LocalizationManager.h"

#include <algorithm>

DESCRIBE_ENUM(KeybindPanel::Device, KeyboardMouse, Gamepad)
COMPONENT_CLASS(KeybindPanel) {
    PRIVATE_FIELDS(device, rowTemplate);
    OPERATION(ResetToDefaults);
}

void KeybindPanel::Awake() {
    _input.emplace();
    _rowTemplate->gameObject.SetActive(false);
    if (_device == KeyboardMouse) {
        AddRow("Move", "up", "Keybind_MoveForward");
        AddRow("Move", "down", "Keybind_MoveBack");
        AddRow("Move", "left", "Keybind_MoveLeft");
        AddRow("Move", "right", "Keybind_MoveRight");
    }
    AddRow("Jump", "", "Keybind_Jump");
    AddRow("Crouch", "", "Keybind_Crouch");
    AddRow("Sprint", "", "Keybind_Sprint");
    AddRow("Interact", "", "Keybind_Interact");
    AddRow("DropItem", "", "Keybind_DropItem");
    AddRow("Slot1", "", "Keybind_Slot1");
    AddRow("Slot2", "", "Keybind_Slot2");
    AddRow("Slot3", "", "Keybind_Slot3");
    AddRow("Slot4", "", "Keybind_Slot4");
    AddRow("LeftHandUse", "", "Keybind_PrimaryUse");
    AddRow("RightHandUse", "", "Keybind_SecondaryUse");
    AddRow("ScrollStep", "negative", "Keybind_CycleNext");
    AddRow("ScrollStep", "positive", "Keybind_CyclePrevious");
    AddRow("PushToTalk", "", "Keybind_PushToTalk");
    AddRow("Ping", "", "Keybind_Ping");
    ActiveInput::Changed().Add(this, [this] { Refresh(); });
    LocalizationManager::LanguageChanged().Add(this, [this] { Refresh(); });
}

void KeybindPanel::AddRow(const char* actionName, const char* part, const char* labelKey) {
    const std::string group = _device == Gamepad ? "Gamepad" : "Keyboard&Mouse";
    InputAction& action = _input->Gameplay.Action(actionName);
    auto binding = std::ranges::find_if(action.Bindings(), [&](const InputBinding& each) {
        return each.group == group && each.composite.empty() && each.part == part;
    });
    if (binding == action.Bindings().end())
        return LogError("KeybindPanel: no binding for action '{}' part '{}'.", actionName, part);

    KeybindRow& row = Instantiate(*_rowTemplate, _rowTemplate->transform.Parent());
    row.gameObject.name = labelKey;
    row.gameObject.SetActive(true);
    _entries.push_back({row, labelKey, &action, size_t(binding - action.Bindings().begin())});
    row.rebindButton->clicked.Add(this, [this, entry = _entries.back()] { Rebind(entry); });
}

// Two rows can have the same control; the player sees the conflict. Only the device in use can be rebound.
void KeybindPanel::Refresh() const {
    bool isInUse = ActiveInput::UsingGamepad() == (_device == Gamepad);
    const char* askForControl = _device == Gamepad ? "Keybind_Listening_Pad" : "Keybind_Listening";
    for (const Entry& entry : _entries) {
        entry.row->actionLabel->text = LocalizationManager::Get(entry.labelKey);
        if (_listening && entry.row == _listeningRow)
            entry.row->SetBinding(LocalizationManager::Get(askForControl), false);
        else
            entry.row->SetBinding(InputPromptHelper::GetGlyph(*entry.action, entry.binding), isInUse);
        entry.row->SetConflict(std::ranges::any_of(_entries, [&](const Entry& other) {
            return &other != &entry && !entry.Path().empty() && other.Path() == entry.Path();
        }));
    }
}

void KeybindPanel::Rebind(const Entry& entry) {
    Rebinding::Options options;
    if (_device == Gamepad)
        options = {
            .only = "<Gamepad>",
            .excluding = {"<Gamepad>/leftStick", "<Gamepad>/rightStick", "<Gamepad>/dpad", "<Gamepad>/start"},
            .cancel = "<Gamepad>/start"};
    else
        options = {.excluding = {"<Gamepad>", "<Mouse>/position", "<Mouse>/delta"},
                   .cancel = "<Keyboard>/escape"};
    auto end = [this](bool isDone) {
        _listening.reset();
        isDone ? InputRebinding::Apply(_input->asset.SaveOverrides()) : Refresh();
    };
    _listening = std::make_unique<Rebinding>(
        *entry.action, entry.binding, options, [end] { end(true); }, [end] { end(false); });
    _listeningRow = entry.row;
    Refresh();
}

void KeybindPanel::ResetToDefaults() {
    _listening.reset();
    for (const Entry& entry : _entries) entry.action->Override(entry.binding, std::nullopt);
    InputRebinding::Apply(_input->asset.SaveOverrides());
}
