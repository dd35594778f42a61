// Which keys do something now: with the object aimed at, with the item in hand, and at a station.
#include "engine/input/Input.h"
#include "engine/objects/GameObject.h"
#include "game/hud/PlayerHUD.h"
#include "game/input/ActiveInput.h"
#include "game/input/ControlGlyphs.h"
#include "game/input/InputPromptHelper.h"
#include "game/notices/HudPromptRow.h"
#include "game/player/InteractionStation.h"
#include "game/player/items/HeldItem.h"

void PlayerHUD::AddTargetPrompt(const AimTarget& target) {
    using enum InteractTarget;
    if (target.kind == Station)
        _prompts.push_back(ControlGlyphs::Prompt("interact", target.station->PromptKey()));
    if (target.kind == Pickup) _prompts.push_back(ControlGlyphs::Prompt("interact", "Prompt_PickUp"));
    if (target.kind == Interactable)
        _prompts.push_back(ControlGlyphs::Prompt(
            "interact", target.interactable ? target.interactable->PromptKey() : "Prompt_Interact"));
}

void PlayerHUD::AddItemPrompts(const HeldItem& item) {
    item.GetActionPrompts(_prompts);
    _prompts.push_back(ControlGlyphs::Prompt("drop", "Prompt_Drop"));
    _prompts.push_back(ControlGlyphs::Prompt("drop", "Prompt_HoldThrow"));
}

void PlayerHUD::AddExitPrompt(const InteractionStation& station, bool interactIsTaken) {
    const InputAction &interact = *ControlGlyphs::Find("interact"), &exit = *ControlGlyphs::Find("exit");
    auto keyOf = [](const InputAction& action) {
        const InputControl* control = action.FirstControl();
        return control ? control->key : Key::None;
    };
    auto isClaimed = [&](Key key) { return key != Key::None && station.ClaimsKey(key); };
    std::vector<std::string> keys;
    if (station.InteractExits() && !interactIsTaken && !isClaimed(keyOf(interact)))
        keys.push_back(InputPromptHelper::GetGlyph(interact));
    if (!isClaimed(keyOf(exit))) keys.push_back(InputPromptHelper::GetGlyph(exit));
    if (!station.InteractExits() && !ActiveInput::UsingGamepad() &&
        (isClaimed(keyOf(exit)) || keyOf(exit) != Key::Escape))
        keys.push_back(InputPromptHelper::GetKeyGlyph("escape"));
    _prompts.push_back(InputPromptHelper::Prompt(keys, "Prompt_Exit"));
}

void PlayerHUD::ShowPrompts() {
    HudPromptRow::ShowAll(_rows, _prompts, promptRowPrefab.Get(), promptContent.Get());
}
