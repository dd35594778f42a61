// A line of the cart.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class Button;
class GoodsImage;
class UiText;

class CartRowView : public Component {
    COMPONENT(CartRowView, Component);

public:
    Ref<GoodsImage> image;
    Ref<UiText> nameText, lineTotalText, qtyText;
    Ref<Button> minusButton, plusButton, trashButton;

    void Enter();
    void Leave(); // for good

private:
    float enterDuration = 0.18f, exitDuration = 0.14f;
};
