// Shows the local player which piece their toolbox would place next.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Tween.h"
#include "game/scaffold/PieceType.h"

#include <optional>
#include <vector>

class CanvasGroup;
class UiImage;
struct Sprite;

class ScaffoldPieceIconUI : public Component {
    COMPONENT(ScaffoldPieceIconUI, Component);

protected:
    void Awake() override;
    void LateUpdate() override;

private:
    std::shared_ptr<Sprite> SelectedIcon();
    void SetVisible(bool visible);

    Ref<CanvasGroup> _group;
    Ref<UiImage> _image;
    float _fadeDuration = 0.15f; // seconds

    // Piece types whose missing icon has already been logged.
    std::vector<PieceType> _missingLogged;
    // What SetVisible was last asked for; empty until its first call, which therefore doesn't
    // fade.
    std::optional<bool> _visible;
    // Kept so that it can be cancelled when the wanted state changes midway.
    Tween _fade;
};
