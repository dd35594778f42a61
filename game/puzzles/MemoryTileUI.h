// A card with a picture on its front. To turn over, it becomes narrow and then wide again.
#pragma once

#include "engine/objects/GameObject.h"

struct Sprite;
class UiImage;

class MemoryTileUI : public Component {
    COMPONENT(MemoryTileUI, Component);

public:
    float flipDuration = 0.3f;

    void SetFront(const std::shared_ptr<Sprite>& picture);
    void Turn(bool up, bool animate = true);
    bool IsFaceUp() const { return _isFaceUp; } // or about to be
    bool IsAnimating() const;

private:
    void ShowSide(bool front);

    Ref<UiImage> iconImage;
    Ref<GameObject> front, back;
    bool _isFaceUp = false;
};
