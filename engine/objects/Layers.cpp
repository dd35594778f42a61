#include "engine/objects/Layers.h"

#include "engine/objects/Assets.h"
#include "engine/objects/Peer.h"

#include <array>
#include <filesystem>

namespace {

struct Table {
    std::array<std::string, 32> names;
    std::array<uint32_t, 32> touched;

    Table() {
        touched.fill(Layers::All);
        std::string file = Peer::Current().options.contentFolder + "/Settings/Layers.json";
        if (!std::filesystem::exists(file)) { // small tests have no table
            names[Layers::Default] = "Default";
            return;
        }
        Assets::InFile(file, [&] { Read(Json::Load(file)); });
    }

    void Read(const Json& json) {
        for (const Json& layer : json["layers"].Elements()) {
            layer.CheckKeys("layer", {"number", "name", "passes"});
            int64_t number = layer["number"].AsInteger();
            if (number < 0 || number > 31) layer.Fail("a layer's number is 0 to 31");
            names[size_t(number)] = layer["name"].AsText();
        }
        // "passes" lists the layers that a layer goes through; listing one side is enough.
        for (const Json& layer : json["layers"].Elements()) {
            if (!layer.Find("passes")) continue;
            int a = int(layer["number"].AsInteger());
            for (const Json& name : layer["passes"].Elements()) {
                int b = Find(name.AsText());
                if (b < 0) name.Fail("there is no layer '" + name.AsText() + "'");
                touched[size_t(a)] &= ~(1u << b);
                touched[size_t(b)] &= ~(1u << a);
            }
        }
    }

    int Find(std::string_view name) const {
        for (int i = 0; i < 32; ++i)
            if (names[size_t(i)] == name) return i;
        return -1;
    }
};
PeerLocal<Table> s_table;
}

namespace Layers {
int Number(std::string_view name) { return s_table->Find(name); }
std::string_view Name(int layer) { return s_table->names[size_t(layer)]; }
template <class Names>
static uint32_t MaskOf(const Names& names) {
    uint32_t mask = 0;
    for (std::string_view name : names)
        if (int layer = Number(name); layer >= 0) mask |= 1u << layer;
    return mask;
}
uint32_t Mask(std::initializer_list<std::string_view> names) { return MaskOf(names); }
uint32_t Mask(std::span<const std::string> names) { return MaskOf(names); }
bool Touch(int a, int b) { return s_table->touched[size_t(a)] >> b & 1; }
uint32_t TouchedBy(int layer) { return s_table->touched[size_t(layer)]; }
}
