// What players see when they cut the egg open. EGGSHIFT_PICTURES=FOLDER saves the picture there.
#include "engine/objects/GameObject.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "engine/render/Picture.h"
#include "engine/render/Quality.h"
#include "game/terrain/testing/EggFacility.h"

#include <doctest/doctest.h>

// The test opens the egg, photographs the open face and compares average colours at six known
// places, so it fails when two materials become hard to tell apart.
TEST_CASE("a cut through the egg shows its layers and veins") {
    EggFacility facility;
    Peer& peer = facility.peer;
    EggTerrain& terrain = facility.terrain;
    GameObject::FindByName("egg-shell")->SetActive(false);
    // The box reaches from its centre at z = -10 to a face at z = 0, the plane on which the spots
    // below are measured. New meshes arrive over several frames, so the picture has to wait until
    // they have settled.
    terrain.ApplyShapeCarve({{CarvePrimitiveType::Box, {0, 0, -10}, {}, {20, 20, 20}}}, 1);
    while (terrain.MeshesSettling()) peer.Frame(0.02);

    Quality::Current().fog.isOn = false; // diggers are closer, with less dust in front of them, and have lamps
    GameObject::Find<AmbientShade>()->SetEnabled(false);
    constexpr int Size = 700;
    constexpr float Away = 13;
    auto& eye = GameObject::Create("Eye").Add<Viewpoint>();
    eye.transform.SetPosition(terrain.transform.ToWorldPoint({0, 0, -Away}));
    Image picture = RenderPicture(eye, Size, Size);
    if (const char* folder = getenv("EGGSHIFT_PICTURES")) SavePng(picture, std::string(folder) + "/cut.png");

    // The mean colour of a spot on the cut
    auto colorAt = [&](float x, float y) {
        // Pixels per unit on the plane that is Away from the eye. With a 60 degree view, half the
        // picture spans 0.577 * 13 = 7.5 units, so 350 / 7.5 gives about 47 pixels. This only fits
        // a terrain whose world scale is 1.
        float scale = Size / 2 / (Tan(eye.fieldOfView / 2 * DegToRad) * Away);
        Vector3 sum;
        for (int i = -4; i <= 4; ++i) {
            for (int j = -4; j <= 4; ++j) {
                const uint8_t* pixel =
                    picture.At(int(Size / 2 + x * scale) + i, int(Size / 2 + y * scale) + j);
                sum += {float(pixel[0]), float(pixel[1]), float(pixel[2])};
            }
        }
        // The two loops from -4 to 4 visit 9 * 9 = 81 pixels.
        return sum / 81;
    };
    struct Spot {
        const char* name;
        Vector3 color;
    };
    Spot spots[] = {{"tissue", colorAt(4.2f, -2)},     {"prime tissue", colorAt(0.7f, -3.9f)},
                    {"plating", colorAt(0, 2.55f)},    {"sac", colorAt(0, 1.9f)},
                    {"crystal", colorAt(-1.7f, 3.1f)}, {"nodule", colorAt(-1.5f, -5.7f)}};
    for (const Spot& a : spots) {
        for (const Spot& b : spots) {
            if (&a == &b) continue;
            CAPTURE(a.name);
            CAPTURE(b.name);
            // Channels run from 0 to 255. A difference of 20 in all three gives 34.6 and fails, 21
            // gives 36.4 and passes.
            CHECK(Distance(a.color, b.color) > 35);
        }
    }
}
