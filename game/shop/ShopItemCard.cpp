#include "game/shop/ShopItemCard.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Button.h"
#include "game/computer/ScreenMotion.h"
#include "game/player/items/IWorldInfo.h"
#include "game/player/items/ShopItemData.h"
#include "game/shop/GoodsImage.h"
#include "game/words/LocalizationManager.h"
#include "game/words/LocalizedFormat.h"
#include "game/words/Money.h"

COMPONENT_CLASS(ShopItemCard) {
    FIELDS(addToCartButton, prevItemButton, nextItemButton, group, nameText, taglineText, footnoteText,
           priceText, onTopText, originalPriceText, saleText, stockText, saleBadge, highlight, featurePrefab,
           image, navDuration, navOffset);
}

void ShopItemCard::Awake() { _restingX = group->gameObject.Get<RectTransform>()->AnchoredPosition().x; }

// The picture breathes, the light behind it turns, and a sale can't keep still.
void ShopItemCard::Update() {
    if (!isInUse) return;
    float time = float(Time::Now());
    auto grow = [time](GameObject& element, float scale, float seconds) {
        float share = (1 - Cos(time * Pi / seconds)) / 2;
        element.transform.SetLocalScale(Vector3::One() * Lerp(1, scale, share));
    };
    grow(image->gameObject, 1.05f, 1.5f);
    grow(*saleBadge, 1.08f, 0.6f);
    highlight->transform.SetLocalRotation(Quaternion::Euler(0, 0, 30 * time));
}

static std::string Words(const std::string& key) { return key.empty() ? "" : LocalizationManager::Get(key); }

void ShopItemCard::Show(const Offer& offer) {
    const ShopItemData* item = offer.item;
    bool isOnSale = item && offer.discountPercent > 0;
    nameText->text = item ? Words(item->itemName) : "";
    taglineText->text = item ? Words(item->tagline) : "";
    footnoteText->text = item ? Words(item->footnote) : "";
    priceText->text = item ? Money::Exact(offer.price) : "";
    onTopText->text = item ? LocalizationManager::Get("Shop_OnTop_Format", {Money::Exact(offer.onTop)}) : "";
    originalPriceText->text = isOnSale ? Money::Exact(item->price) : "";
    originalPriceText->gameObject.SetActive(isOnSale);
    saleBadge->SetActive(isOnSale);
    saleText->text = isOnSale ? LocalizedFormat::Percent(float(-offer.discountPercent)) : "";
    stockText->text = !item || offer.stock < 0 ? ""
                      : offer.stock == 0
                          ? LocalizationManager::Get("Shop_OutOfStock")
                          : LocalizationManager::Get("Shop_InStock_Format",
                                                     {std::max(0, offer.stock - offer.inCart), offer.stock});
    image->Show(item);
    ShowFeatures(item);
}

void ShopItemCard::ShowFeatures(const ShopItemData* item) {
    std::vector<std::string> lines;
    if (item)
        for (const std::string& key : item->features) lines.push_back(Words(key));
    const auto* goods = item && item->spawnPrefab ? item->spawnPrefab->Get<IShopDescribable>() : nullptr;
    if (goods) goods->GetShopDescription(lines);
    if (std::exchange(_shownLines, lines) == lines) return;

    for (const Ref<GameObject>& line : std::exchange(_features, {})) Destroy(*line);
    for (const std::string& words : lines) {
        if (words.find_first_not_of(" \t\r") == words.npos) continue;
        GameObject& line = Instantiate(*featurePrefab, featurePrefab->transform.Parent());
        line.SetActive(true);
        line.GetInChildren<UiText>(true)->text = words;
        _features.emplace_back(line);
    }
}

void ShopItemCard::SlideIn(float direction) {
    auto* rect = group->gameObject.Get<RectTransform>();
    CancelTweens(group->gameObject);
    StartTween(group->gameObject, navDuration,
               [this, rect, direction](float share) {
                   group->alpha = share;
                   rect->SetAnchoredPosition(
                       {_restingX + direction * navOffset * (1 - share), rect->AnchoredPosition().y});
               },
               {.ease = Ease::OutCubic});
}

void ShopItemCard::SqueezeButton() { ScreenMotion::Pulse(*addToCartButton, 0.85f, 0.22f); }
