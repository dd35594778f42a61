// A good on a shop's screen: its picture or, where no picture can be taken, its icon.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class RawImage;
class UiImage;
struct ShopItemData;

class GoodsImage : public Component {
    COMPONENT(GoodsImage, Component);

public:
    void Show(const ShopItemData* item);

private:
    Ref<RawImage> picture;
    Ref<UiImage> icon;
};
