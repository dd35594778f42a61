// A key with its arguments as one text, for state and messages: every peer reads it in its own language.
//
//     result = LocalizedSyncedString::Pack("Shop_Bought", {name, LocalizedSyncedString::MoneyArg(cents)});
#pragma once

#include "engine/data/Format.h"
#include "game/words/Money.h"

#include <initializer_list>
#include <span>
#include <string>
#include <string_view>

namespace LocalizedSyncedString {

constexpr char Separator = '\x1F';

// Arguments made by the functions below are read as what they stand for; any other is shown as it is.
struct Argument {
    std::string packed;
    Argument(std::string_view text); // free text, such as a player's name; it loses the marks of the others
    Argument(const std::string& text) : Argument(std::string_view(text)) {}
    Argument(const char* text) : Argument(std::string_view(text)) {}
    template <class T>
    requires std::is_arithmetic_v<T> Argument(T number) : packed(FormatValue(number)) {}

private:
    struct Raw {};
    Argument(Raw, std::string packed) : packed(std::move(packed)) {}
    friend Argument KeyArg(std::string_view key);
    friend Argument MoneyArg(int cents);
};
Argument KeyArg(std::string_view key); // looked up by each receiver
Argument MoneyArg(int cents);

std::string Pack(std::string_view key, std::span<const Argument> arguments);
inline std::string Pack(std::string_view key, std::initializer_list<Argument> arguments = {}) {
    return Pack(key, std::span(arguments.begin(), arguments.size()));
}
std::string Localize(std::string_view packed, std::string (*writeMoney)(int cents) = &Money::Exact);
}
