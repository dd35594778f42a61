#include "engine/render/RenderPass.h"

#include "engine/objects/Component.h"
#include "engine/objects/Peer.h"

#include <algorithm>
#include <set>
#include <vector>

namespace {

struct Pass {
    std::string name;
    Ref<const Component> owner;
    std::function<void(const Camera&, Painter&)> draw;
};
struct Passes {
    std::vector<Pass> all;
    std::set<std::string, std::less<>> off;
};
PeerLocal<Passes> s_passes;
}

namespace RenderPasses {

void Add(std::string name, const Component* owner, std::function<void(const Camera&, Painter&)> draw) {
    s_passes->all.push_back({std::move(name), owner, std::move(draw)});
}

void Switch(std::string_view name, bool on) {
    if (on)
        s_passes->off.erase(std::string(name));
    else
        s_passes->off.emplace(name);
}

bool IsOn(std::string_view name) { return !s_passes->off.contains(name); }

bool HasAny() {
    auto& all = s_passes->all;
    std::erase_if(all, [](const Pass& pass) { return !pass.owner; });
    return std::ranges::any_of(all, [](const Pass& pass) { return IsOn(pass.name); });
}

void Draw(const Camera& camera, Painter& painter) {
    std::vector<Pass> all = s_passes->all; // a pass can add others
    for (const Pass& pass : all)
        if (IsOn(pass.name) && pass.owner)
            Peer::Current().Run(pass.name.c_str(), pass.owner.Get(), [&] { pass.draw(camera, painter); });
}
}
