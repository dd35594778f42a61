// The README's pictures: a crew at work on a half-open egg. To take them again:
//     EGGSHIFT_PICTURES=posters ./test poster
#include "engine/data/Files.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/services/Jpeg.h"
#include "game/creatures/testing/DugEgg.h"
#include "game/player/Player.h"
#include "game/player/body/PlayerNameplate.h"
#include "game/player/items/HatItem.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerHatWearer.h"
#include "game/scaffold/ScaffoldDeploy.h"

namespace {
template <class Kind>
Kind& Make(const std::string& name, Vector3 place) {
    GameObject& made = Instantiate(*Assets::LoadTemplate("Prefabs/" + name), place, {});
    NetworkServer::Spawn(made);
    return *made.Get<Kind>();
}

void Take(const char* name, Vector3 from, Vector3 to) {
    constexpr int Width = 1600, Height = 900, Quality = 85;
    auto& eye = GameObject::Create("Eye").Add<Viewpoint>();
    eye.transform.SetPosition(from);
    eye.transform.LookAt(to);
    eye.fieldOfView = 64;
    WriteFile(fmt::format("{}/{}.jpg", std::getenv("EGGSHIFT_PICTURES"), name),
              EncodeJpeg(RenderPicture(eye, Width, Height).pixels, Width, Height, Quality));
}
}

TEST_CASE("a crew at work" * doctest::test_suite("poster") *
          doctest::skip(!std::getenv("EGGSHIFT_PICTURES"))) {
    PlayerCrew crew(4);
    PlayingMember& host = crew.Host();
    crew.BeginShift();
    DugEgg::Peel(crew, [](Vector3 centre) {
        return Dot(centre - DugEgg::Middle, {0.45f, 0.15f, -0.85f}) > 1.9f;
    });
    host.Do([] {
        std::vector<CarvePrimitive> cave;
        for (auto [place, radius] : {std::pair(Vector3(1.7f, 6.2f, -4.6f), 1.4f), // down to the plating
                                     {{1.5f, 5.9f, -3.6f}, 1.4f},
                                     {{2.7f, 5.4f, -3.7f}, 1.2f}})
            cave.push_back(CarvePrimitive::Sphere(
                GameObject::Find<EggTerrain>()->transform.ToLocalPoint(place), radius));
        GameObject::Find<EggTerrainSync>()->ServerCarve(cave, 1);
        GameObject::FindById("tower-b")->Get<ScaffoldDeploy>()->ServerOpen();
        PlayerNameplate::Hidden() = true;
    });
    crew.Run(7); // the tower rolls out

    struct {
        const char* tool;
        Vector3 feet, lookAt;
    } jobs[] = {{"Pickaxe", {-1.6f, -1.5f, -5.2f}, {-0.9f, 0.8f, -3.4f}},
                {"Chisel", {2.5f, -1.5f, -4.4f}, {1, 0.9f, -3.3f}},
                {"Shovel", {4.7f, 4.55f, -4.7f}, {2.6f, 5.4f, -3.8f}}, // on the tower
                {"Bucket", {-4.2f, -1.5f, -5.1f}, {-8, 0, -9}}};
    for (int i = 0; i < 4; ++i) {
        auto& [tool, feet, lookAt] = jobs[i];
        crew[size_t(i)].Stand(feet, lookAt);
        host.Do([&] {
            GameObject& worker = host.Body(i)->gameObject;
            worker.Get<PlayerHatWearer>()->ServerWear(Make<HatItem>("Hats/HardHat", feet), false);
            worker.Get<NetworkItemSync>()->ServerGiveItem(
                &Make<HeldItem>(std::string("Tools/") + tool, feet));
        });
    }
    host.Do([&] { host.Body()->SetSpectatorLook(true); });
    crew.Run(1);
    for (size_t i : {0, 1, 2}) crew[i].HoldButton();
    crew[3].Hold(Key::W);
    crew.Run(0.36); // the pickaxe hits

    host.Do([] { Graphics::Open(); }); // texts are rendered beforehand
    crew.Frame();
    host.Do([] {
        Take("Hall", {-0.8f, 0.6f, -13.3f}, {0.6f, 4.2f, 0});
        Take("Cave", {6.9f, 7.4f, -8.9f}, {-0.4f, 4.7f, -2.8f});
        Graphics::Close();
    });
}
