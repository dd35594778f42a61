/*
 * Keeps one entry per SaveMember, which a SavePart fills with its own address when constructed, so
 * it has to stay in place; a member without a part gives null.
 */
#include "game/save/SavePart.h"

#include "engine/data/Json.h"

#include <array>

static std::array<const SavePart*, size_t(SaveMember::Count)>& Parts() {
    // Created on first use, so parts can register during static initialization.
    static std::array<const SavePart*, size_t(SaveMember::Count)> parts{};
    return parts;
}

SavePart::SavePart(SaveMember member, CaptureFunction capture, RestoreFunction restore, ReadFunction read)
    : _capture(std::move(capture)), _restore(std::move(restore)), _read(read) {
    Parts()[size_t(member)] = this;
}

const SavePart* SavePart::Of(SaveMember member) { return Parts()[size_t(member)]; }

Routine SavePart::Restore(const Json* member, Progress progress) const {
    // Without data or a reader, the restore function still runs, with null.
    return _restore(member && _read ? _read(*member, {}) : nullptr, progress);
}

void SavePart::ReadStrictly(const Json& member) const { _read(member, {.strict = true}); }
