// Dresses the egg for the holiday season.
#pragma once

#include "engine/objects/Component.h"
#include "game/session/Season.h"
#include "game/shell/EggSkin.h"

class SeasonalEggSkin : public Component {
    COMPONENT(SeasonalEggSkin, Component);

public:
    struct Entry {
        Holiday holiday = Holiday::None;
        std::shared_ptr<Texture> texture;
        RECORD(Entry);
    };

    Ref<EggSkin> skin;
    // The first entry for a holiday wins. An empty list means no skins at all and logs nothing,
    // while a list that lacks the season's holiday logs an error.
    std::vector<Entry> skins;

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override { Season::Changed().Remove(this); }

private:
    void Apply();
    std::shared_ptr<Texture> TextureFor(Holiday holiday) const;
};
