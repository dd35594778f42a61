// Building with the toolbox, as players do. With EGGSHIFT_PICTURES=FOLDER pictures stay there.
#include "game/scaffold/Toolbox.h"

#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "engine/render/Picture.h"
#include "game/items/NetworkItemSync.h"
#include "game/player/Player.h"
#include "game/player/camera/PlayerCamera.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/scaffold/PlacementGhost.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/scaffold/ScaffoldSync.h"

#include <doctest/doctest.h>

namespace {
struct Builder {
    PlayerCrew crew{2};
    PlayingMember &worker = crew[1], &host = crew.Host();
    Vector3 place; // the foot of the first pole, in the pit

    Builder() {
        place = host.Do([] { return ScaffoldManager::Instance()->Grid().CellToWorld({11, 0, 7}); });
        worker.Stand(place + Vector3{0, 0.05f, -3}, place);
        crew.Run(1);
        host.Do([&] {
            GameObject& item = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Toolbox"), place, {});
            NetworkServer::Spawn(item);
            GameObject& hands = NetworkClient::Find(worker.Body()->NetId())->gameObject;
            hands.Get<NetworkItemSync>()->ServerGiveItem(item.Get<HeldItem>());
        });
        crew.Run(0.5);
    }
    Toolbox& Box() {
        return worker.Do([&]() -> Toolbox& {
            return *static_cast<Toolbox*>(worker.Body()->GetItemHolder()->CurrentItem());
        });
    }
    PlacementGhost& Ghost() {
        return worker.Do([]() -> PlacementGhost& { return *GameObject::Find<PlacementGhost>(true); });
    }
    void Choose(PieceType type) {
        worker.Do([&] {
            while (Box().CurrentPieceType() != type) Box().CycleSelection(1);
        });
    }
    void Aim(Vector3 at) {
        worker.LookAt(at);
        crew.Run(0.6);
    }
    void Picture(const char* name) {
        const char* folder = getenv("EGGSHIFT_PICTURES");
        if (!folder) return;
        worker.Do([&] { Graphics::Open(); });
        crew.Run(0.1);
        worker.Do([&] {
            auto& eye = GameObject::Create("Eye").Add<Viewpoint>();
            const Transform& camera = worker.Body()->ViewCamera()->transform;
            eye.transform.SetPose(camera.Position(), camera.Rotation());
            SavePng(RenderPicture(eye, 960, 600), std::string(folder) + "/" + name + ".png");
            Destroy(eye.gameObject);
            Graphics::Close();
        });
    }
};
}

TEST_CASE("a builder places what is meant") {
    Builder builder;
    builder.Aim(builder.place);
    builder.Picture("ghost-pole");
    MESSAGE(int(builder.Ghost().Issue()) << " " << builder.Ghost().TargetCell().x);
}
