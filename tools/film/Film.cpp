// Shows motion at a glance: a row of pictures of one scene, with time passing from left to right
//
//     film out.png Demos/Crew --view Walk --from 1 --every 0.1 --count 8 --width 240 --height 420
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Scene.h"
#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "engine/render/Picture.h"
#include "engine/render/Screen.h"
#include "tools/Begin.h"

#include <fmt/core.h>

int main(int count, char** values) {
    Begin(count, values,
          "film FILE.png SCENE [--view NAME] [--from SECONDS] [--every SECONDS] [--count N] [--width W] "
          "[--height H]\n",
          2);
    std::string view;
    double from = 0.5, every = 0.1;
    int pictures = 8, width = 240, height = 420;
    ReadOptions(count, values, 3,
                {{"--view", &view},
                 {"--from", &from},
                 {"--every", &every},
                 {"--count", &pictures},
                 {"--width", &width},
                 {"--height", &height}});

    Peer peer({.name = "film"});
    Peer::Scope scope(peer);
    Graphics::Open(); // for everything that is rendered beforehand, such as texts
    Scenes::Load(values[2]);
    Image strip(width * pictures, height);
    int frame = 0;
    for (int picture = 0; picture < pictures; ++picture) {
        for (int last = int((from + every * picture) * 60 + 0.5); frame < last; ++frame) {
            Screen::Hide();
            peer.Frame(1.0 / 60);
        }
        const Viewpoint* viewpoint = view.empty() ? GameObject::Find<Viewpoint>() : FindViewpoint(view);
        if (!viewpoint) {
            fmt::print(stderr, "There is no view '{}'.\n", view);
            return 2;
        }
        Image image = RenderPicture(*viewpoint, width, height);
        for (int y = 0; y < height; ++y)
            std::copy_n(image.At(0, y), size_t(width) * 4, strip.At(picture * width, y));
    }
    return SavePng(strip, values[1]) ? 0 : 1;
}
