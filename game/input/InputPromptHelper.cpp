#include "game/input/InputPromptHelper.h"

#include "engine/ui/canvas/SpriteSheet.h"
#include "game/input/ActiveInput.h"
#include "game/input/SteamPadType.h"
#include "game/words/LocalizationManager.h"

#include <algorithm>
#include <fmt/ranges.h>
#include <map>

namespace {
using Words = std::map<std::string_view, std::string_view>;
using Glyph = std::optional<std::string>;

const Words NamedKeys{{"space", "space_icon"},
                      {"leftShift", "shift_icon"},
                      {"rightShift", "shift_icon"},
                      {"leftCtrl", "ctrl"},
                      {"rightCtrl", "ctrl"},
                      {"leftAlt", "alt"},
                      {"rightAlt", "alt"},
                      {"leftMeta", "win"},
                      {"rightMeta", "win"},
                      {"tab", "tab_icon"},
                      {"backspace", "backspace_icon"},
                      {"capsLock", "capslock_icon"},
                      {"enter", "return"},
                      {"numpadEnter", "numpad_enter"},
                      {"numpadPlus", "numpad_plus"},
                      {"numpadMinus", "minus"},
                      {"numpadMultiply", "asterisk"},
                      {"numpadDivide", "slash_forward"},
                      {"numpadPeriod", "period"},
                      {"escape", "escape"},
                      {"delete", "delete"},
                      {"insert", "insert"},
                      {"home", "home"},
                      {"end", "end"},
                      {"pageUp", "page_up"},
                      {"pageDown", "page_down"},
                      {"upArrow", "arrow_up"},
                      {"downArrow", "arrow_down"},
                      {"leftArrow", "arrow_left"},
                      {"rightArrow", "arrow_right"},
                      {"numLock", "numlock"},
                      {"printScreen", "printscreen"},
                      {"scrollLock", "scroll_lock"},
                      {"pause", "pause"}};

// By the character that a key types.
const Words CharKeys{
    {"-", "minus"},        {"=", "equals"},        {"+", "plus"},         {"*", "asterisk"},
    {"[", "bracket_open"}, {"]", "bracket_close"}, {"<", "bracket_less"}, {">", "bracket_greater"},
    {"\\", "slash_back"},  {"/", "slash_forward"}, {";", "semicolon"},    {":", "colon"},
    {"'", "apostrophe"},   {"\"", "quote"},        {",", "comma"},        {".", "period"},
    {"`", "tilde"},        {"~", "tilde"},         {"?", "question"},     {"!", "exclamation"},
    {"^", "caret"},        {"_", "underscore"}};

const Words MouseIcons{{"leftButton", "mouse_left"},
                       {"rightButton", "mouse_right"},
                       {"middleButton", "mouse_scroll"},
                       {"backButton", "mouse_side_back"},
                       {"forwardButton", "mouse_side_forward"},
                       {"delta", "mouse_move"},
                       {"scroll", "mouse_scroll_vertical"},
                       {"scroll/y", "mouse_scroll_vertical"},
                       {"scroll/up", "mouse_scroll_up"},
                       {"scroll/down", "mouse_scroll_down"}};

std::string Find(const Words& words, std::string_view key) {
    auto found = words.find(key);
    return found == words.end() ? "" : std::string(found->second);
}

Glyph Icon(std::string sheet, const std::string& sprite, bool outline) {
    if (outline) sheet += "Outline";
    auto sprites = SpriteSheet::Load(sheet);
    if (!sprites || !sprites->Find(sprite)) return {};
    return fmt::format("<sprite=\"{}\" name=\"{}\" tint=1>", sheet, sprite);
}

// Keys

bool IsLetterOrDigit(char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9'); }

std::string KeyIconName(const InputControl& key) {
    if (std::string named = Find(NamedKeys, key.name); !named.empty()) return named;
    if (key.name.size() == 7 && key.name.starts_with("numpad")) return key.name.substr(6);
    if (key.name.size() > 1 && key.name[0] == 'f' && std::isdigit(uint8_t(key.name[1]))) return key.name;
    const std::string& typed = key.Label();
    if (typed.size() == 1) {
        char letter = char(std::tolower(uint8_t(typed[0])));
        return IsLetterOrDigit(letter) ? std::string(1, letter) : Find(CharKeys, typed);
    }
    // On a Russian keyboard, for example, a key with a non-Latin letter also has a Latin one.
    bool isForeign = typed.size() >= 2 && typed.size() <= 3 && uint8_t(typed[0]) >= 0xc9;
    return isForeign && key.name.size() == 1 ? key.name : "";
}

Glyph KeyIcon(std::string_view path, bool outline) {
    constexpr std::string_view mouse = "<Mouse>/";
    std::string sprite;
    if (path.starts_with(mouse)) {
        sprite = Find(MouseIcons, path.substr(mouse.size()));
    } else {
        const InputDevice* keyboard = Input::Current().Latest("Keyboard");
        const InputControl* key = keyboard ? FindControl(*keyboard, path) : nullptr;
        std::string name = key && key->key != Key::None ? KeyIconName(*key) : "";
        if (!name.empty()) sprite = "kb_" + name;
    }
    return sprite.empty() ? std::nullopt : Icon("KeyIcons", sprite, outline);
}

// Gamepads

std::string_view ControlPart(std::string_view path) { return path.substr(path.find('/') + 1); }

std::string PadFamily() {
    if (std::string_view family = SteamPadType::Family(); !family.empty()) return std::string(family);
    const InputDevice* pad = Input::Current().Latest("Gamepad");
    const std::string layout = pad ? pad->layout.name : "";
    for (auto [part, family] : {std::pair("DualSense", "ps5"), {"DualShock", "ps4"}, {"SwitchPro", "switch"}})
        if (layout.find(part) != std::string::npos) return family;
    return "xbox";
}

Glyph PadIcon(std::string_view path, bool outline) {
    std::string control(ControlPart(path)), family = PadFamily();
    std::replace(control.begin(), control.end(), '/', '_');
    Glyph icon = Icon("PadIcons", family + "_" + control, outline);
    return icon || !control.starts_with("dpad_") ? icon : Icon("PadIcons", family + "_dpad", outline);
}

std::string PadName(std::string_view path) {
    std::string_view control = ControlPart(path);
    const DeviceLayout* layout = DeviceLayout::Find(SteamPadType::NamingLayout());
    if (layout && control.find('/') == std::string_view::npos)
        for (const ControlLayout& each : layout->controls)
            if (each.path == control) return each.shortLabel.empty() ? each.label : each.shortLabel;
    const InputDevice* pad = Input::Current().Latest("Gamepad");
    const InputControl* found = pad ? FindControl(*pad, path) : nullptr;
    return found ? found->Text() : "";
}

std::string RenderPadControl(const InputAction& action, size_t binding, bool icons, bool outline) {
    const std::string& path = action.Bindings()[binding].EffectivePath();
    std::string name = PadName(path);
    if (name.empty()) name = action.DisplayText(binding);
    return icons ? PadIcon(path, outline).value_or("[" + name + "]") : name;
}

// The first gamepad binding, with all its parts.
std::string RenderPad(const InputAction& action, bool icons, bool outline) {
    std::string text;
    const auto& bindings = action.Bindings();
    for (size_t i = 0; i < bindings.size(); ++i) {
        bool isPart = !bindings[i].part.empty();
        if (!bindings[i].composite.empty() || bindings[i].group != "Gamepad" || (!text.empty() && !isPart)) {
            if (!text.empty()) break;
            continue;
        }
        text += (text.empty() ? "" : "/") + RenderPadControl(action, i, icons, outline);
        if (!isPart) break;
    }
    if (!text.empty()) return text;
    return icons ? "[" + action.DisplayText(0) + "]" : action.DisplayText(0);
}

std::string RenderKey(const InputAction& action, size_t binding, bool outline) {
    return KeyIcon(action.Bindings()[binding].EffectivePath(), outline)
        .value_or("[" + action.DisplayText(binding) + "]");
}

std::string RenderKeyboard(const InputAction& action, bool outline) {
    const auto& bindings = action.Bindings();
    if (bindings[0].composite.empty()) return RenderKey(action, 0, outline);
    std::string text;
    for (size_t i = 1; i < bindings.size() && !bindings[i].part.empty(); ++i)
        text += (i > 1 ? "/" : "") + RenderKey(action, i, outline);
    return text;
}
}

std::string InputPromptHelper::GetBinding(const InputAction& action) {
    return ActiveInput::UsingGamepad() ? RenderPad(action, false, false) : action.DisplayText(0);
}

std::string InputPromptHelper::GetGlyph(const InputAction& action, bool outline) {
    return ActiveInput::UsingGamepad() ? RenderPad(action, true, outline) : RenderKeyboard(action, outline);
}

std::string InputPromptHelper::GetGlyph(const InputAction& action, size_t binding) {
    const InputBinding& bound = action.Bindings()[binding];
    if (bound.group != "Gamepad")
        return KeyIcon(bound.EffectivePath(), false).value_or(action.DisplayText(binding));
    return PadIcon(bound.EffectivePath(), false).value_or(RenderPadControl(action, binding, false, false));
}

std::string InputPromptHelper::GetPartsGlyph(const InputAction& action, std::string_view part1,
                                             std::string_view part2, bool outline) {
    if (ActiveInput::UsingGamepad()) return RenderPad(action, true, outline);
    auto find = [&](std::string_view part) -> Glyph {
        const auto& bindings = action.Bindings();
        for (size_t i = 0; i < bindings.size(); ++i)
            if (bindings[i].part == part && bindings[i].group != "Gamepad")
                return RenderKey(action, i, outline);
        return {};
    };
    Glyph first = find(part1), second = find(part2);
    return first && second ? *first + "/" + *second : RenderKeyboard(action, outline);
}

std::string InputPromptHelper::GetKeyGlyph(std::string_view keyControl, bool outline) {
    std::string path = "<Keyboard>/" + std::string(keyControl);
    return KeyIcon(path, outline).value_or("[" + ReadablePath(path) + "]");
}

std::string InputPromptHelper::Prompt(const InputAction& action, std::string_view labelKey) {
    std::string glyph = GetGlyph(action);
    return Prompt(std::span(&glyph, 1), labelKey);
}

std::string InputPromptHelper::Prompt(std::span<const std::string> glyphs, std::string_view labelKey) {
    return fmt::format("{}  {}", fmt::join(glyphs, " / "), LocalizationManager::Get(labelKey));
}
