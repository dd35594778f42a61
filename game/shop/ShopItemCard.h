// The good that the shop is showing.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "engine/objects/Tween.h"

class Button;
class CanvasGroup;
class GoodsImage;
class UiText;
struct ShopItemData;

class ShopItemCard : public Component {
    COMPONENT(ShopItemCard, Component);

public:
    struct Offer {
        const ShopItemData* item = nullptr; // null: an empty page
        int price = 0;                      // today
        int onTop = 0;                      // for delivery and tax, given what is in the cart
        int discountPercent = 0;
        int stock = -1; // below 0: unlimited
        int inCart = 0; // of it
    };
    void Show(const Offer& offer);
    void SlideIn(float direction); // another good takes the place of the previous one
    void SqueezeButton();

    Ref<Button> addToCartButton, prevItemButton, nextItemButton;
    bool isInUse = false; // somebody is looking closely

protected:
    void Awake() override;
    void Update() override;

private:
    void ShowFeatures(const ShopItemData* item);

    // Set by the template.
    Ref<CanvasGroup> group;
    Ref<UiText> nameText, taglineText, footnoteText, priceText, onTopText, originalPriceText, saleText,
        stockText;
    Ref<GameObject> saleBadge, highlight, featurePrefab; // copies of featurePrefab go beside it
    Ref<GoodsImage> image;
    float navDuration = 0.18f, navOffset = 40;

    std::vector<Ref<GameObject>> _features;
    std::vector<std::string> _shownLines; // as features
    float _restingX = 0;
};
