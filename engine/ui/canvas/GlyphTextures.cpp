#include "engine/ui/canvas/GlyphTextures.h"

#include "engine/objects/Peer.h"
#include "engine/objects/Scene.h"
#include "engine/render/Graphics.h"
#include "engine/render/Texture.h"
#include "engine/text/Font.h"
#include "engine/ui/canvas/UiText.h"

namespace {
struct Page {
    std::shared_ptr<Texture> texture;
    uint32_t version = 0;
};
struct Pages {
    std::vector<Page> all;
    std::vector<uint8_t> distances;
};
PeerLocal<Pages> s_pages;

// The next scene may need glyphs that found no room.
[[maybe_unused]] const bool s_clears = [] {
    Scenes::BeforeWaking([](Scene&) {
        if (!GlyphAtlas::IsFull()) return;
        GlyphAtlas::Clear();
        s_pages->all.clear();
        UiText::MarkAllDirty();
    });
    return true;
}();
}

const std::shared_ptr<Texture>& GlyphTextures::Page(int page) {
    auto& all = s_pages->all;
    while (int(all.size()) <= page) {
        auto texture = std::make_shared<Texture>();
        texture->name = "Glyphs";
        texture->isColor = texture->repeats = false;
        all.push_back({texture});
    }
    return all[size_t(page)].texture;
}

void GlyphTextures::Refresh() {
    if (!Graphics::IsOpen()) return;
    Pages& pages = *s_pages;
    for (size_t i = 0; i < pages.all.size(); ++i) {
        if (!GlyphAtlas::ReadPage(int(i), pages.all[i].version, pages.distances)) continue;
        Image image(GlyphAtlas::PageSize, GlyphAtlas::PageSize);
        for (size_t pixel = 0; pixel < pages.distances.size(); ++pixel)
            image.pixels[pixel * 4] = pages.distances[pixel];
        pages.all[i].texture->image = std::move(image);
        pages.all[i].texture->Changed();
    }
}
