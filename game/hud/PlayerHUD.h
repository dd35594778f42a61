// What the local player sees of their own actions: the crosshair, how far a throw is drawn back, an outline around what
// they aim at, and which keys do something now. It only reads.
//
//     PlayerHUD.cpp           the frame
//     PlayerHUD_Prompts.cpp   the lines
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "engine/objects/Singleton.h"
#include "game/player/items/PlayerItemHolder.h"

class CanvasGroup;
class HoverOutlineTarget;
class HudPromptRow;
class UiImage;

class PlayerHUD : public Component, public Singleton<PlayerHUD> {
    COMPONENT(PlayerHUD, Component);

public:
    void SetCinematic(bool on) { _cinematic = on; } // fades it all out, as during a scene

    Ref<CanvasGroup> hudGroup;
    float cinematicFadeSeconds = 0.5f;
    Ref<UiImage> crosshair, interactIndicator, throwChargeFill;
    Ref<GameObject> promptContent, promptRowPrefab;

protected:
    void Awake() override;
    void LateUpdate() override;
    void OnDisable() override;
    void OnDestroy() override;

private:
    bool IsHidden() const;
    void Fade();
    void ShowAtStation(Player& player, PlayerItemHolder& holder);
    void ShowOnFoot(Player& player, PlayerItemHolder& holder);
    void ShowNothing();
    void ShakeCrosshair(double sinceVainKey); // so that each key gets a reaction
    void ShowThrowCharge(float charge);
    bool CanAct(const HeldItem* item);
    static void Outline(Ref<HoverOutlineTarget>& current, HoverOutlineTarget* next);
    static HoverOutlineTarget* OutlineOf(const AimTarget& target);

    void AddTargetPrompt(const AimTarget& target);
    void AddItemPrompts(const HeldItem& item);
    void AddExitPrompt(const InteractionStation& station, bool interactIsTaken);
    void ShowPrompts();

    bool _cinematic = false, _coversAll = false;
    Ref<HoverOutlineTarget> _outlined, _preview;
    Ref<const HeldItem> _heldItem;
    double _asksAgain = 0;
    bool _canAct = false;
    std::vector<std::string> _prompts;
    std::vector<Ref<HudPromptRow>> _rows;
};
