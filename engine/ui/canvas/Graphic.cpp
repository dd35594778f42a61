/*
 * Gives every graphic its cached mesh. Refill hashes the graphic's look, colour, pivot and marks
 * and calls Fill only if that number or the size has changed, counting each refill in `_version`.
 */
#include "engine/ui/canvas/Graphic.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"

#include <cstring>

COMPONENT_CLASS(Graphic) {
    FIELDS(color, raycastTarget, material);
    type.Requires<RectTransform>();
}

Graphic::Graphic() : rect(*gameObject.Get<RectTransform>()) {}

void Graphic::Refill(Vector2 size) {
    auto look = [&]() -> uint64_t { return LookHash().Add(Look()).Add(color).Add(*rect.pivot).Add(_marks); };
    if (look() == _filledLook && size == _filledSize) return;
    ++_version;
    _mesh.Clear();
    Fill(_mesh); // can change its look, for example by laying out a text
    _filledLook = look(), _filledSize = size;
}

bool Graphic::IsSeen() const { return _seenInFrame >= 0 && _seenInFrame >= Time::FrameNumber() - 1; }

LookHash& LookHash::AddBytes(const void* bytes, size_t size) {
    auto* from = static_cast<const char*>(bytes);
    for (size_t i = 0; i < size; i += 8) {
        uint64_t word = 0;
        std::memcpy(&word, from + i, std::min<size_t>(size - i, 8));
        _hash = (_hash ^ word) * 0x9FB21C651E98DF25;
        _hash ^= _hash >> 32;
    }
    // The last piece of fewer than 8 bytes is padded with zeros, so without the size a text and
    // the same text with a zero byte after it would give the same number.
    _hash += size;
    return *this;
}
