// The pages of the glyph atlas as textures of the current peer.
#pragma once

#include <memory>

class Texture;

namespace GlyphTextures {
const std::shared_ptr<Texture>& Page(int page);
}
