// An egg in a dream. Each click cracks it, and the last one breaks it.
#pragma once

#include "engine/objects/Event.h"
#include "engine/ui/canvas/Graphic.h"
#include "game/audio/SoundFX.h"

class DreamEgg : public Graphic {
    COMPONENT(DreamEgg, Graphic);

public:
    int hitsToBreak = 3;
    Color crackColor;
    Sound hitSound, breakSound;
    Event<> shattered;

    void Fill(UiMesh& mesh) override;

protected:
    void Awake() override;
    uint64_t Look() const override { return uint64_t(_hits); }

private:
    void Hit();
    void Pop(float from, float seconds);

    int _hits = 0;
};
