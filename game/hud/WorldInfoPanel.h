// A card that floats beside the thing the local player is looking at, and says what it is and what state it is in. If
// the player can't take the thing, the card is dim and says why.
#pragma once

#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiText.h"
#include "game/player/items/ItemAttributeRows.h"
#include "game/player/items/PlayerItemHolder.h"

class Camera;
class IWorldInfo;

class WorldInfoPanel : public Component {
    COMPONENT(WorldInfoPanel, Component);

public:
    Ref<CanvasGroup> canvasGroup;
    Ref<RectTransform> cardRoot;
    Ref<UiText> titleText;
    Ref<GameObject> attributeContent, textRowPrefab, meterRowPrefab, plainRowPrefab;
    float fadeDuration = 0.15f, range = 3.5f, probeRadius = 0.25f;
    float releaseAngle = 45, releaseRangePadding = 1.5f; // beyond these, a target is let go
    float moveSmoothing = 0.08f, dimAlpha = 0.92f;
    float sideMargin = 16, topMargin = 330, bottomMargin = 240; // of the strip reserved for it

protected:
    void Awake() override { canvasGroup->alpha = 0; }
    void LateUpdate() override;

private:
    static IWorldInfo* InfoOn(const Ref<Component>& component);
    Component* FindTarget(const Camera& eye, const AimTarget& aimed) const;
    Component* Probe(const Camera& eye, float radius) const;
    bool StillLooksAt(const Ref<Component>& target, const Camera& eye) const;
    Vector3 AnchorOf(const Ref<Component>& component) const;
    std::string Hindrance(const Camera& eye, const AimTarget& aimed) const;
    static Bounds BoxOf(const Component& component);
    void Place(const Camera& eye);

    double _nextLook = 0;
    Ref<Component> _target, _shown; // the card fades out before it moves to another
    Vector3 _place, _velocity;      // in the world
    std::string _hindrance;         // why the player can't take the target
    std::vector<ItemAttribute> _attributes;
    ItemAttributeRows _rows;
};
