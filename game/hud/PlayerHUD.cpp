#include "game/hud/PlayerHUD.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiImage.h"
#include "game/daycycle/GameEndController.h"
#include "game/effects/HoverOutlineManager.h"
#include "game/effects/HoverOutlineTarget.h"
#include "game/hud/HudCurtain.h"
#include "game/input/ControlGlyphs.h"
#include "game/input/InputPromptHelper.h"
#include "game/notices/HudPromptRow.h"
#include "game/player/InteractionStation.h"
#include "game/player/Player.h"
#include "game/player/camera/CinematicSequence.h"
#include "game/player/items/HeldItem.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/player/motor/PlayerLadder.h"

COMPONENT_CLASS(PlayerHUD) {
    FIELDS(hudGroup, cinematicFadeSeconds, crosshair, interactIndicator, throwChargeFill, promptContent,
           promptRowPrefab);
}

void PlayerHUD::Awake() {
    if (const PlayerHUD* other = Instance())
        LogError("[PlayerHUD] Two HUDs in the scene ('{}' and '{}').", other->gameObject.name,
                 gameObject.name);
    *s_instance = this;
    if (!hudGroup) return LogError("[PlayerHUD] '{}' has no HUD Group", gameObject.name);
    // Closed eyes have hidden it until then. Fading out, it would show up again.
    GameEndController::PassOutCleared().Add(this, [this] { hudGroup->alpha = 0; });
}

void PlayerHUD::OnDisable() {
    Outline(_outlined, nullptr);
    Outline(_preview, nullptr);
}

void PlayerHUD::OnDestroy() {
    if (*s_instance == this) *s_instance = nullptr;
}

static void Switch(const Ref<UiImage>& image, bool on) {
    if (image && image->IsEnabled() != on) image->SetEnabled(on);
}

void PlayerHUD::LateUpdate() {
    Fade();
    if (IsHidden()) return OnDisable();
    _prompts.clear();
    Player* player = Player::Local();
    PlayerItemHolder* holder = player && player->IsInputReady() ? player->GetItemHolder() : nullptr;
    if (!holder || player->IsAsleep()) return ShowNothing();
    Switch(crosshair, !player->CurrentStation());
    ShakeCrosshair(Time::Now() - holder->VainKeyTime());
    ShowThrowCharge(holder->ThrowCharge01());
    player->CurrentStation() ? ShowAtStation(*player, *holder) : ShowOnFoot(*player, *holder);
    ShowPrompts();
}

bool PlayerHUD::IsHidden() const {
    return _cinematic || CinematicSequence::AnyPlaying() || GameEndController::IsEndScreenPlaying();
}

void PlayerHUD::Fade() {
    if (!hudGroup) return;
    float step = cinematicFadeSeconds > 0 ? Time::Delta() / cinematicFadeSeconds : 1;
    hudGroup->alpha = MoveTowards(hudGroup->alpha, IsHidden() ? 0.0f : 1.0f, step);
    bool covers = IsHidden() && hudGroup->alpha == 0;
    if (covers != _coversAll) HudCurtain::Draw(HudCurtain::Cutscene, _coversAll = covers);
}

void PlayerHUD::ShowNothing() {
    Switch(crosshair, false);
    Switch(interactIndicator, false);
    ShowThrowCharge(0);
    ShowPrompts();
    OnDisable();
}

void PlayerHUD::ShakeCrosshair(double sinceVainKey) {
    constexpr float Wide = 28, Turns = 2.5f, Seconds = 0.45f; // like a head that says no
    float done = Clamp01(float(sinceVainKey) / Seconds);
    if (crosshair) crosshair->rect.SetAnchoredPosition({Wide * (1 - done) * Sin(done * Turns * 2 * Pi), 0});
}

void PlayerHUD::ShowThrowCharge(float charge) {
    Switch(throwChargeFill, charge > 0.001f);
    if (throwChargeFill) throwChargeFill->fillAmount = charge;
}

void PlayerHUD::ShowAtStation(Player& player, PlayerItemHolder& holder) {
    const AimTarget& target = holder.Aim().Target();
    bool canUse = target.kind == InteractTarget::Interactable || target.kind == InteractTarget::Pickup;
    Switch(interactIndicator, canUse);
    Outline(_outlined, canUse ? OutlineOf(target) : nullptr);
    Outline(_preview, nullptr);
    const InteractionStation& station = *player.CurrentStation();
    canUse ? AddTargetPrompt(target) : station.AddPrompts(_prompts);
    AddExitPrompt(station, canUse);
}

void PlayerHUD::ShowOnFoot(Player& player, PlayerItemHolder& holder) {
    using enum InteractTarget;
    const AimTarget& target = holder.Aim().Target();
    const HeldItem* item = holder.CurrentItem();
    bool hasTarget = target.IsOfUse();
    Switch(interactIndicator, hasTarget || CanAct(item));

    const PlayerCharacter* character = player.GetCharacter();
    const PlayerLadder* ladder = character ? character->GetLadder() : nullptr;
    if (ladder && ladder->IsOnLadder()) {
        std::string climb = InputPromptHelper::GetPartsGlyph(player.GameplayInput()->Move, "up", "down");
        _prompts.push_back(InputPromptHelper::Prompt(std::span(&climb, 1), "Prompt_Climb"));
        _prompts.push_back(ControlGlyphs::Prompt("jump", "Prompt_JumpOff"));
    } else {
        AddTargetPrompt(target);
        if (item) AddItemPrompts(*item);
    }
    Outline(_outlined, hasTarget ? OutlineOf(target) : nullptr);
    Outline(_preview, item ? item->GetActionPreview() : nullptr);
}

// Tools probe for what they would hit, which is too expensive for every frame.
bool PlayerHUD::CanAct(const HeldItem* item) {
    constexpr double Interval = 0.1;
    if (_heldItem != item || Time::Now() >= _asksAgain) {
        _heldItem = item;
        _canAct = item && item->HasActionTarget();
        _asksAgain = Time::Now() + Interval;
    }
    return _canAct;
}

HoverOutlineTarget* PlayerHUD::OutlineOf(const AimTarget& target) {
    return target.thing ? target.thing->gameObject.GetInParents<HoverOutlineTarget>() : nullptr;
}

void PlayerHUD::Outline(Ref<HoverOutlineTarget>& current, HoverOutlineTarget* next) {
    if (current == next) return;
    if (current) HoverOutlineManager::Hide(current.Get());
    current = next;
    if (next) HoverOutlineManager::Show(next);
}
