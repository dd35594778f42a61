#include "engine/ui/canvas/GlyphTextures.h"

#include "engine/objects/Peer.h"
#include "engine/objects/Scene.h"
#include "engine/render/Texture.h"
#include "engine/text/Font.h"
#include "engine/ui/canvas/UiText.h"

namespace {

// The atlas keeps the pixels; whenever a page is drawn, the device gets those that are new.
class GlyphTexture : public Texture {
public:
    explicit GlyphTexture(int page) : _page(page) {
        name = "Glyphs";
        repeats = false;
    }

    unsigned OnGpu() const override {
        static std::vector<uint8_t> distances; // only one thread at a time has the device
        if (GlyphAtlas::ReadPage(_page, _read, distances))
            _name = Upload(distances.data(), GlyphAtlas::PageSize, GlyphAtlas::PageSize, true);
        return _name;
    }

private:
    const int _page;
    mutable uint32_t _read = 0; // the page's version
    mutable unsigned _name = 0;
};

PeerLocal<std::vector<std::shared_ptr<Texture>>> s_pages;

// The next scene may need glyphs that found no room.
[[maybe_unused]] const bool s_clears = [] {
    Scenes::BeforeWaking([](Scene&) {
        if (!GlyphAtlas::IsFull()) return;
        GlyphAtlas::Clear();
        s_pages->clear();
        UiText::MarkAllDirty();
    });
    return true;
}();
}

const std::shared_ptr<Texture>& GlyphTextures::Page(int page) {
    auto& pages = *s_pages;
    while (int(pages.size()) <= page) pages.push_back(std::make_shared<GlyphTexture>(int(pages.size())));
    return pages[size_t(page)];
}
