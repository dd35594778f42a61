// Characters in UTF-8 texts: conversion, case and accents, the same in every language and on every machine.
#pragma once

#include <string>
#include <string_view>

// Anything that isn't valid text becomes U+FFFD.
std::u32string ToUtf32(std::string_view text);
std::u16string ToUtf16(std::string_view text);
std::string ToUtf8(std::u32string_view text);
std::string ToUtf8(std::u16string_view text);
size_t Utf16Length(std::string_view text);

// Only letters with exactly one counterpart change; the Turkish dotless i and dotted capital I stay.
char32_t UpperCase(char32_t character);
char32_t LowerCase(char32_t character);
std::string UpperCase(std::string_view text);
std::string LowerCase(std::string_view text);

std::string_view Trim(std::string_view text); // without white space at its ends

// Splits accented Latin, Greek and Cyrillic letters: the letter, then its marks.
std::u32string Decompose(char32_t character);
bool IsMark(char32_t character); // goes above or below the letter before it
bool IsWide(char32_t character); // as wide as two letters in fixed-width text, like Chinese characters
