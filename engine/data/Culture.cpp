/*
 * Holds a fixed table of decimal signs and thousands separators by language and country. Invariant
 * returns the first row by its index, so that row has to stay first.
 */
#include "engine/data/Culture.h"

namespace {

constexpr std::string_view Narrow = "\u202F", Fixed = "\u00A0"; // spaces that never break a line

constexpr Culture Cultures[] = {
    {"", ".", ","},        {"en-US", ".", ","},   {"fr-FR", ",", Narrow}, {"de-DE", ",", "."},
    {"it-IT", ",", "."},   {"es-ES", ",", "."},   {"es-MX", ".", ","},    {"pt-BR", ",", "."},
    {"pt-PT", ",", Fixed}, {"pl-PL", ",", Fixed}, {"tr-TR", ",", "."},    {"ru-RU", ",", Fixed},
    {"uk-UA", ",", Fixed}, {"ja-JP", ".", ","},   {"ko-KR", ".", ","},    {"zh-CN", ".", ","},
    {"zh-TW", ".", ","},
};
}

const Culture& Culture::Invariant() { return Cultures[0]; }

// Only the exact name matches: "de" or "de-de" gives null. The result points into the table, so it
// stays valid and nobody has to free it.
const Culture* Culture::Find(std::string_view name) {
    for (const Culture& culture : Cultures) {
        if (culture.name == name) return &culture;
    }
    return nullptr;
}
