// The 32 layers that physics, cameras and queries sort objects by: their names, and which layers touch which.
// The table is in content/Settings/Layers.json.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>

namespace Layers {
constexpr int Default = 0, IgnoreRaycast = 2, Player = 7, Ragdoll = 9;
constexpr uint32_t All = ~0u;

int Number(std::string_view name); // -1 for a name that the table does not have
std::string_view Name(int layer);
uint32_t Mask(std::initializer_list<std::string_view> names); // missing names add nothing
uint32_t Mask(std::span<const std::string> names);
bool Touch(int a, int b);
uint32_t TouchedBy(int layer); // as a mask
}
