// Makes its holder heard all over the hall while the button is pressed, with the sound of a megaphone.
#pragma once

#include "game/player/items/PressedItem.h"

struct VoiceEffectProfile;

class Megaphone : public PressedItem {
    COMPONENT(Megaphone, PressedItem);

public:
    void GetActionPrompts(std::vector<std::string>& prompts) const override;

protected:
    void OnTurned(bool on) override;

private:
    std::shared_ptr<VoiceEffectProfile> megaphoneEffect;
    float megaphoneMaxDistance = 60;
};
