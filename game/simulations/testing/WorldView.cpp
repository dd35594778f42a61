#include "game/simulations/testing/WorldView.h"

#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkTransform.h"
#include "engine/net/testing/SpawnedState.h"
#include "engine/objects/GameObject.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/facility/BadgeReader.h"
#include "game/facility/Door.h"
#include "game/facility/IdBadge.h"
#include "game/facility/Whiteboard.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/player/Player.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/shell/EggShellManager.h"
#include "game/terrain/EggTerrain.h"

#include <set>

namespace {

std::string IdOf(const Component* component) {
    auto* identity = component ? component->gameObject.GetInParents<NetworkIdentity>(true) : nullptr;
    return identity ? fmt::format("{} {}", identity->gameObject.name, identity->NetId()) : "none";
}

std::string HandsOf(const Player& player) {
    const PlayerItemHolder& hands = *player.GetItemHolder();
    std::string text = IdOf(hands.CurrentItem());
    for (int slot = 0; slot < PlayerItemHolder::SlotCount; ++slot) text += ", " + IdOf(hands.SlotItem(slot));
    return text;
}

// Long texts can differ anywhere, so their beginning says little.
std::string Brief(const std::string& text) {
    return fmt::format("{} bytes, {:x}", text.size(), std::hash<std::string>()(text));
}
}

WorldView::WorldView(PlayingMember& member) {
    member.Do([this] {
        facts = SpawnedState::Read();
        facts["flesh"] = Brief(ToJson(GameObject::Find<EggTerrain>()->GetSaveData()));
        facts["shell"] = Brief(ToJson(GameObject::Find<EggShellManager>()->GetSaveData()));
        facts["scaffold"] = ToJson(ScaffoldManager::Instance()->GetSaveData().pieces);
        facts["deposits gone"] =
            ToJson(GameObject::Find<TerrainDepositManager>()->GetRemovedDepositIndices());
        for (Whiteboard* board : GameObject::FindAll<Whiteboard>()) {
            std::vector<uint8_t> picture = board->GetPackedBytesImmediate();
            facts["board " + IdOf(board)] = Brief(std::string(picture.begin(), picture.end()));
        }
        for (const PickupEntry& entry : ResourcePickupManager::Instance()->GetSaveData().pickups) {
            std::string name = fmt::format("pickup {}", entry.id);
            facts[name] =
                fmt::format("type {}, source {}, {} units", int(entry.type), entry.sourceId, entry.units);
            places[name] = entry.position;
        }
        for (const Door* door : GameObject::FindAll<Door>())
            facts["door " + IdOf(door)] = door->IsOpen() ? "open" : "shut";
        for (const Player* player : Player::All()) {
            const IdBadge* badge = IdBadge::Of(*player->GetItemHolder());
            facts["badge of " + IdOf(player)] = badge ? IdOf(badge->CurrentReader()) : "missing";
            facts["hands of " + IdOf(player)] = HandsOf(*player);
            places[IdOf(player)] = player->WorldPosition();
        }
        for (const auto& [id, identity] : NetworkClient::Spawned())
            if (identity->gameObject.Get<NetworkTransform>() && !identity->gameObject.Get<Player>())
                places[fmt::format("{} {}", identity->gameObject.name, id)] =
                    identity->gameObject.transform.Position();
    });
}

std::map<std::string, std::string> WorldView::DifferencesFrom(const WorldView& other) const {
    std::map<std::string, std::string> differences;
    auto compare = [&](const auto& ours, const auto& theirs, auto isSame, auto tell) {
        std::set<std::string> names;
        for (const auto& [name, value] : ours) names.insert(name);
        for (const auto& [name, value] : theirs) names.insert(name);
        for (const std::string& name : names) {
            auto mine = ours.find(name), yours = theirs.find(name);
            bool isHere = mine != ours.end(), isThere = yours != theirs.end();
            if (isHere && isThere && isSame(mine->second, yours->second)) continue;
            differences[name] = fmt::format("{} and {}", isHere ? tell(mine->second) : "missing",
                                            isThere ? tell(yours->second) : "missing");
        }
    };
    compare(
        facts, other.facts, [](auto& a, auto& b) { return a == b; },
        [](const std::string& text) { return text.substr(0, 300); });
    compare(
        places, other.places, [](Vector3 a, Vector3 b) { return Distance(a, b) < 0.05f; },
        [](Vector3 place) { return fmt::format("({:.2f}, {:.2f}, {:.2f})", place.x, place.y, place.z); });
    return differences;
}
