// A hotbar slot on the screen: its item's icon, its key, and whether it is selected.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "engine/objects/Tween.h"

#include <optional>
#include <set>
#include <string>

class CanvasGroup;
class HeldItem;
class UiImage;
class UiText;
struct Sprite;

class HotbarSlotUI : public Component {
    COMPONENT(HotbarSlotUI, Component);

public:
    int Slot() const { return _slot; }

protected:
    void Awake() override;
    void OnEnable() override { RefreshKey(); }
    void LateUpdate() override;

private:
    std::shared_ptr<Sprite> SlotIcon(const HeldItem* item);
    void SetVisible(bool visible);
    void RefreshKey();

    int _slot = 0;
    Ref<CanvasGroup> _group; // the icon's
    Ref<UiImage> _image;
    Ref<GameObject> _selected;
    Ref<UiText> _key;
    float _fadeDuration = 0.15f;

    std::set<std::string> _missingLogged;
    std::optional<bool> _visible;
    Tween _fade;
};
