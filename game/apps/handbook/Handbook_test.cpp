// What the crew may read. EGGSHIFT_PICTURES=FOLDER keeps a picture there.
#include "engine/ui/canvas/UiText.h"
#include "game/apps/handbook/HandbookClearance.h"
#include "game/apps/handbook/Redaction.h"
#include "game/player/testing/TakePicture.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/terrain/TerrainTypeRegistry.h"

#include <doctest/doctest.h>

TEST_CASE("the handbook opens where the crew has dug, for everyone and in saved worlds") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    auto isOpen = [&](PlayingMember& member, ResourceType layer) {
        return member.Do([&] {
            for (RedactedText* entry : GameObject::FindAll<RedactedText>())
                if (entry->clearance == Redaction::Layer && entry->layer == layer)
                    return entry->gameObject.Get<UiText>()->Letters().marks.empty();
            return false;
        });
    };
    host.BeginShift();
    crew.Run(0.5);
    CHECK_FALSE(isOpen(guest, ResourceType::EggGold));

    host.Do([] {
        const auto& types = GameObject::Find<TerrainTypeRegistry>()->types;
        for (size_t id = 0; id < types.size(); ++id)
            if (types[id] && types[id]->resourceType == ResourceType::EggGold)
                EggTerrainSync::ServerMinedLayer().Raise(int(id), {});
    });
    crew.Run(0.5);
    CHECK(isOpen(guest, ResourceType::EggGold));
    CHECK_FALSE(isOpen(guest, ResourceType::EggContainmentPlating));
    guest.Stand({20.3f, 0, 3.1f}, {20.3f, 1.6f, 1.4f});
    crew.Run(0.5);
    TakePicture(crew, guest, "handbook");
    guest.Stand({30.4f, 0, 4.5f}, {31.3f, 1.7f, 4.5f});
    crew.Run(0.5);
    TakePicture(crew, guest, "danger");

    host.Do([] {
        HandbookClearance& handbook = *HandbookClearance::Instance();
        HandbookClearanceSaveData saved = handbook.GetSaveData();
        handbook.LoadSaveData({});
        CHECK_FALSE(handbook.IsLayerCleared(ResourceType::EggGold));
        handbook.LoadSaveData(saved);
    });
    crew.Run(0.5);
    CHECK(isOpen(guest, ResourceType::EggGold));
}
