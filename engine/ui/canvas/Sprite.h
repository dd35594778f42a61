// A piece of a picture. In content: "Sprites/Symbols/gear" is the gear of a sheet, see SpriteSheet.h; the
// path of a PNG file is that whole picture.
#pragma once

#include "engine/base/Counted.h"
#include "engine/data/Json.h"
#include "engine/math/Vector.h"

#include <memory>
#include <string>

class Texture;

struct Sprite : Counted<Sprite> {
    std::string name;
    std::shared_ptr<Texture> texture;
    Vector2 uvMin, uvMax{1, 1};
    Vector2 size;   // in units
    Vector4 border; // what isn't stretched: left, bottom, right, top, in units
};

std::shared_ptr<Sprite> LoadAsset(const Json& source, const Sprite*);
